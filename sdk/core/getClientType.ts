/** How this client names itself to the servers: "Desktop-" and a word for the operating system. */
export function getClientType(): string {
  const { platform = "", userAgent = "" } = "navigator" in globalThis ? navigator : {};
  return `Desktop-${platformWord(platform, userAgent)}`;
}

function platformWord(platform: string, userAgent: string): string {
  if (["Macintosh", "MacIntel", "MacPPC", "Mac68K"].includes(platform)) return "mac";
  if (["iPhone", "iPad", "iPod"].includes(platform)) return "ios";
  if (["Win32", "Win64", "Windows", "WinCE"].includes(platform)) return "pc";
  if (userAgent.includes("Android")) return "android";
  return platform.includes("Linux") ? "linux" : "unknown";
}
