import { createIntl } from "react-intl";
import { describe, expect, test } from "vitest";
import { AppMessages, type MessageId } from "./AppMessages.ts";
import { formatText, textOf } from "./intl.ts";
import { matchLanguage } from "./language.ts";

const ids = Object.keys(AppMessages.en) as MessageId[];
const placeholdersOf = (text: string) => Array.from(text.matchAll(/\{(\w+)\}/g), ([, name = ""]) => name).sort();

describe.each(["cn", "tw"] as const)("the table %s", (language) => {
  const table = AppMessages[language];

  test("has the ids and placeholders of the English one", () => {
    expect(Object.keys(table)).toEqual(ids);
    const differing = ids.filter(
      (id) => placeholdersOf(table[id]).join() !== placeholdersOf(AppMessages.en[id]).join(),
    );
    expect(differing).toEqual(["noteList.filter.clear.mark"]);
  });

  test("is Chinese, apart from names and Markdown hints", () => {
    const untranslated = ids.filter(
      (id) => !/\p{Script=Han}|^(Markdown|Orvella$|PDF$|Word$|QQ$|WPS$)/u.test(table[id]),
    );
    expect(untranslated).toEqual([]);
  });
});

test.each(["en", "cn", "tw"] as const)(
  "every text of %s formats to itself with its placeholders filled",
  (language) => {
    const messages = AppMessages[language];
    const text = textOf(createIntl({ locale: "en", messages, onError: (error) => expect.unreachable(error.message) }));
    for (const id of ids) {
      const values = Object.fromEntries([...placeholdersOf(messages[id]), "other"].map((name) => [name, `{${name}}`]));
      expect(text(id, values)).toBe(messages[id]);
    }
  },
);

test("angle brackets are text", () => {
  expect(formatText("common.untitled")).toBe("<Untitled Note>");
});

test.each([
  ["tw", ["zh-TW", "zh_TW", "ZH-HANT-HK", "tw"]],
  ["cn", ["zh-CN", "zh-Hans-SG", "zh", "zh-HK", "ZH_SG", "cn"]],
  ["en", ["en-US", "ja-JP", "", undefined]],
])("language texts that mean %s", (code, texts) => {
  expect(texts.map(matchLanguage)).toEqual(texts.map(() => code));
});
