import { afterEach, expect, test, vi } from "vitest";
import { enUS } from "./enUS.ts";
import { i18n, mergeLang, mergeLangs, type MessageTable, setLang, t } from "./i18n.ts";
import { jaJP } from "./jaJP.ts";
import { zhCN } from "./zhCN.ts";

afterEach(() => {
  setLang();
  vi.restoreAllMocks();
});

function slotsOf(table: MessageTable): unknown {
  return Object.entries(table).map(([key, entry]) => [
    key,
    typeof entry === "string" ? entry.match(/\{\w+\}|<br \/>/g) : slotsOf(entry),
  ]);
}

test("every translation has the placeholders and line breaks of the English text", () => {
  expect(slotsOf(zhCN)).toEqual(slotsOf(enUS));
  expect(slotsOf(jaJP)).toEqual(slotsOf(enUS));
});

test("placeholders are filled by id or in a text already read, and a missing value gives no text", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(t("comment.count", { num: 3 })).toBe("Comments (3)");
  expect(i18n.get(i18n.command.lockedBy, { name: "$& {num}" })).toBe("Locked by $& {num}");
  expect(t("comment.count", {})).toBe("");
});

test("an id falls back to Simplified Chinese, then to itself; a family's empty text stays empty", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  expect([i18n.image.youCan, t("image.youCan"), t("image.nothing")]).toEqual(["", "你可以", "image.nothing"]);
  expect(error.mock.calls).toEqual([["no locale value for key image.nothing"]]);
  setLang("fi-FI");
  expect([i18n.heading.expand, t("heading.expand")]).toEqual(["展开", "展开"]);
});

test("merged texts reach both Chinese names, and a new family is found by id only", () => {
  setLang("zh-TW");
  mergeLang({ comment: { hide: "收起" } });
  setLang("zh-CN");
  expect([i18n.comment.hide, i18n.comment.show]).toEqual(["收起", "显示批注"]);
  mergeLangs({ "zh-CN": { encryptText: { labelPrompt: "提示" } } });
  expect(t("encryptText.labelPrompt")).toBe("提示");
  expect("encryptText" in i18n).toBe(false);
});
