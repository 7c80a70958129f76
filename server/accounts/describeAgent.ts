const SYSTEMS = [
  [/Android/, "Android"],
  [/iPhone|iPad/, "iOS"],
  [/Windows/, "Windows"],
  [/Mac OS X/, "macOS"],
  [/Linux/, "Linux"],
] as const;
/** Most name others too, so the first that fits counts. */
const BROWSERS = [
  /(?<name>Electron)\//,
  /(?<name>Edg)\w*\//,
  /(?<name>Firefox)\//,
  /(?<name>Chrome)\//,
  /(?<name>Safari)\//,
];

/** A device's name until its user gives it another: its system and its browser, as far as it tells them. */
export function describeAgent(agent: string): string {
  const system = SYSTEMS.find(([pattern]) => pattern.test(agent))?.[1];
  const browser = BROWSERS.map((pattern) => pattern.exec(agent)?.groups?.name).find(Boolean);
  return [system, browser].filter(Boolean).join(" ") || "?";
}
