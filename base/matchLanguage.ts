export type Language = "en" | "cn" | "tw";

/** Which of our three languages serves a system locale or a stored language code. */
export function matchLanguage(text: string | undefined): Language {
  const code = (text ?? "").toLowerCase().replaceAll("_", "-");
  if (code === "tw" || code.startsWith("zh-tw") || code.startsWith("zh-hant")) return "tw";
  return code === "cn" || code.startsWith("zh") ? "cn" : "en";
}
