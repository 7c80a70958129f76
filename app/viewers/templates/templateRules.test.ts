import { expect, test } from "vitest";
import { isCategoryOfLanguage, sortTemplates } from "./templateRules.ts";

test("starred templates come first, then the used ones, each by last use; then the rest by version", () => {
  const versions = { old: 1, used: 1, new: 9, starred: 1, usedLater: 1, starredAndUsed: 1 };
  const rest = { kbGuid: "", title: "", category: "", created: 0, pos: 0 };
  const templates = Object.entries(versions).map(([templateGuid, version]) => ({ ...rest, templateGuid, version }));
  const marks = [
    { templateGuid: "used", isStar: 0, lastUsed: 5 },
    { templateGuid: "usedLater", isStar: 0, lastUsed: 9 },
    { templateGuid: "starred", isStar: 1, lastUsed: 0 },
    { templateGuid: "starredAndUsed", isStar: 1, lastUsed: 1 },
  ];
  const order = sortTemplates(templates, marks).map(({ templateGuid }) => templateGuid);
  expect(order).toEqual(["starredAndUsed", "starred", "usedLater", "used", "new", "old"]);
});

test.each([
  { lang: "en-US", shown: ["Work", "OKR 模板"] },
  { lang: "zh-TW", shown: ["工作"] },
])("the categories in $lang", ({ lang, shown }) => {
  expect(["Work", "工作", "OKR 模板"].filter((name) => isCategoryOfLanguage(name, lang))).toEqual(shown);
});
