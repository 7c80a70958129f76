/** English, Simplified Chinese, Traditional Chinese. The key of the message tables and the provider's locale. */
export type LanguageCode = "en" | "cn" | "tw";

const languageTags = { en: "en-US", cn: "zh-CN", tw: "zh-TW" } as const;

let currentLanguage: LanguageCode = "en";

/** Maps any language text (a browser language, a query value, a setting) to one of our languages. */
export function matchLanguage(text: string | null | undefined): LanguageCode {
  const tag = (text ?? "").toLowerCase().replaceAll("_", "-");
  if (tag === "tw" || tag.startsWith("zh-tw") || tag.startsWith("zh-hant")) return "tw";
  if (tag === "cn" || tag.startsWith("zh")) return "cn";
  return "en";
}

/** Takes the page's language from the address's `lang`, else from the browser, and makes it the current one. */
export function matchLang(): LanguageCode {
  if (typeof window === "undefined") return currentLanguage;
  currentLanguage = matchLanguage(new URLSearchParams(location.search).get("lang") || navigator.language);
  return currentLanguage;
}

export function curLang(): LanguageCode {
  return currentLanguage;
}

/** The tag that the editor and the servers expect. */
export function curLangToI18n(): "en-US" | "zh-CN" | "zh-TW" {
  return languageTags[currentLanguage];
}

/** Templates and date titles exist in two languages only. */
export function curLangForTemplate(): "en" | "zh-cn" {
  return currentLanguage === "en" ? "en" : "zh-cn";
}
