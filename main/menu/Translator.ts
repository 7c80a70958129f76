import { matchLanguage } from "../../base/index.ts";
import translations from "./translations.json";

export type TextKey = keyof typeof translations.en;

const SETS = { en: translations.en, cn: translations["zh-CN"], tw: translations["zh-TW"] };

/** The main process's own texts: menus and tray. */
export class Translator {
  private texts: Record<TextKey, string> = SETS.en;

  changeLanguage(language: string): void {
    this.texts = SETS[matchLanguage(language)];
  }

  text(key: TextKey): string {
    return this.texts[key];
  }
}
