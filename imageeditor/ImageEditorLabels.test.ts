import { expect, test } from "vitest";
import { getLocale } from "./ImageEditorLabels.ts";

test.each(Object.entries({ zh_CN: "cn", "zh-Hans-TW": "cn", tw: "tw", "zh-Hant-HK": "tw", zh: "en", "ja-JP": "en" }))(
  "%s has the labels of %s",
  (wanted, language) => expect(getLocale(wanted)).toBe(language),
);
