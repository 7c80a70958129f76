import { getWebSiteUrl } from "./serverAddresses.ts";
import { curLang } from "../texts/language.ts";

// Build settings, each an address that may hold "{lang}". The defaults are pages of the web site.
const settings: Record<string, string | undefined> = import.meta.env;

const SITE_LANGUAGES = { en: "en", cn: "zh-cn", tw: "" };

/** The desktop shell hands a new window's address to the system's browser. */
function openLocalizedUrl(url: string): void {
  window.open(url.replace("{lang}", SITE_LANGUAGES[curLang()]), "_blank", "noopener");
}

function opener(setting: string | undefined, blogName: string): () => void {
  return () => openLocalizedUrl(setting || `${getWebSiteUrl()}/pages/go?blogName=${blogName}&lang={lang}`);
}

export const openNewVersionUrl = opener(settings.VITE_RELEASE_NOTES_URL, "orvnew");
export const openServiceUrl = opener(settings.VITE_TERMS_URL, "share-termsofuse");
export const openPrivacyUrl = opener(settings.VITE_PRIVACY_URL, "orv-privacy");
export const openOpenSourceUrl = opener(settings.VITE_OPEN_SOURCE_URL, "orvella-opensource");
