import { expect, test } from "vitest";
import { findLinkInSentence, findLinkInText, isOpenableAddress, splitBetweenLinks } from "./linkAddress.ts";

test("only web, mail, phone and our own addresses pass the filter", () => {
  const good = ["https://a.test", "FTP://a.test", "mailto:a@b.test", "tel:+1", "orv://open_document?guid=1", "#top"];
  const bad = ["javascript:x()", " JaVa\tScript:x()", "\u0001javascript:x()", "data:text/html,x", "file:///a", "", 7];
  expect([...good, ...bad].filter(isOpenableAddress)).toEqual(good);
});

test.each([
  ["visit https://a.test", { start: 6, link: "https://a.test" }],
  ["visit https://a.test now", null],
  ["见www.a.test", { start: 1, link: "www.a.test" }],
  ["(sample.com", { start: 1, link: "sample.com" }],
  ["a.com", null],
  ["sample.co", null],
])("the address in %s", (text, found) => {
  expect(findLinkInText(text)).toEqual(found);
});

test.each([
  ["(http://a.com/x).", "http://a.com/x"],
  ["http://a.com/x_(y),", "http://a.com/x_(y)"],
  ["（见www.a.test）。", "www.a.test"],
  ["sample.com!", "sample.com"],
  ["http://a.com/?", "http://a.com/"],
  ["请看http://a.com/x，然后用Word", "http://a.com/x"],
  ["（见www.a.test的说明）", "www.a.test"],
  ["http://a.com/x,次にコーヒー", "http://a.com/x"],
  ["见http://a.com/飲み物/コーヒー豆。", "http://a.com/飲み物/コーヒー豆"],
  ["在http://a.com/2024年/报告1月.pdf。", "http://a.com/2024年/报告1月.pdf"],
  ["见http://a.com/x(第2页)", "http://a.com/x"],
  ["http://a.com/第2章", "http://a.com/第2章"],
  ["http://a.com/wiki/L’Équipe", "http://a.com/wiki/L’Équipe"],
  ["‘http://a.com/x’的说明", "http://a.com/x"],
  ["(nothing).", undefined],
])("the address in the sentence %s", (text, link) => {
  expect(findLinkInSentence(text)?.link).toBe(link);
});

test("two addresses need no blank between them in a Chinese sentence", () => {
  const links = (text: string) => splitBetweenLinks(text).flatMap((part) => findLinkInSentence(part)?.link ?? []);
  const both = ["http://a.com/x", "https://b.com/y"];
  expect(links("见http://a.com/x、https://b.com/y。")).toEqual(both);
  expect(links("http://a.com/x和https://b.com/y")).toEqual(both);
  expect(links("http://a.com/?u=https://b.com/y")).toEqual(["http://a.com/?u=https://b.com/y"]);
});
