import { beforeEach, expect, test } from "vitest";
import { markdown2Doc } from "../../../commons/index.ts";
import type { DocApi } from "../../../sdk/index.ts";
import { hideCustomStyle, isCustomStyleNote, loadCustomDataFromDoc } from "./customStyle.ts";
import { keepLocalCss } from "./keepLocalCss.ts";

/** What the server says; undefined without a network. */
let ownVersion: number | undefined;
const docApi = {
  getOwnVersion: () => (ownVersion === undefined ? Promise.reject(new Error("offline")) : Promise.resolve(ownVersion)),
} as unknown as DocApi;

const shownRules = () => document.getElementById("orvella-user-custom-style")?.textContent;

async function save(title: string, version: number, ...blocks: [language: string, code: string][]): Promise<void> {
  const fenced = blocks.map(([language, code]) => `\`\`\`${language}\n${code}\n\`\`\``);
  await loadCustomDataFromDoc(markdown2Doc([`# ${title}`, ...fenced].join("\n\n")), "note", version, docApi);
}

beforeEach(() => {
  localStorage.clear();
  ownVersion = 100;
});

test("the style note's CSS blocks style the page until the note is renamed", async () => {
  await save(
    "orvella.custom",
    1,
    ["css", "body {\n  opacity: 0.5;\n}"],
    ["js", "body { top: 1px }"],
    ["CSS", "body { order: 3 }"],
  );
  expect(getComputedStyle(document.body)).toMatchObject({ opacity: "0.5", order: "3", top: "auto" });
  hideCustomStyle(true);
  expect(shownRules()).toBe("");
  hideCustomStyle(false);
  expect(getComputedStyle(document.body).order).toBe("3");

  // Without a network the record has its new title long before this save.
  const record = { title: "Plain", kbGuid: "kb", docGuid: "note" };
  expect(isCustomStyleNote(record)).toBe(true);
  await save("Orvella.custom", 2, ["css", "body { order: 3 }"]);
  expect(shownRules()).toBe("");
  expect(isCustomStyleNote(record)).toBe(false);
});

test("rules apply only up to the version that the server has called the user's own", async () => {
  const rule = (order: number): [string, string] => ["css", `body { order: ${order} }`];
  ownVersion = undefined;
  await save("orvella.custom", 1, rule(1));
  expect(shownRules() || "").toBe("");

  ownVersion = 5;
  await save("orvella.custom", 5, rule(5));
  ownVersion = undefined;
  await save("orvella.custom", 5, rule(6));
  expect(shownRules()).toContain("6");
  await save("orvella.custom", 6, rule(7));
  expect(shownRules()).toBe("");

  ownVersion = 5;
  await save("orvella.custom", 5, rule(5));
  ownVersion = 0;
  await save("orvella.custom", 5, rule(5));
  expect(shownRules()).toBe("");
});

test.each([
  [`@import "//x/a.css"; a { top: 0 }`, `@none "//x/a.css"; a { top: 0 }`],
  [`@\\69mport url(data:text/css,a)`, `@none url(data:text/css,a)`],
  [`a { background: url(//x/1) }`, `a { background: none(//x/1) }`],
  [`a { background: u\\72 l("//x/1") }`, `a { background: none("//x/1") }`],
  [`a { background: u\\72\r\nl(//x/1); color: "\\\r\n" }`, `a { background: none(//x/1); color: "\\\n" }`],
  [`a { background: URL( "data:image/png,\\"a)" ) }`, `a { background: URL( "data:image/png,\\"a)" ) }`],
  [`a { background: url(data:a) url('//x') }`, `a { background: url(data:a) none('//x') }`],
  [`a { background: -webkit-image-set("//x/1" 1x) }`, `a { background: none("//x/1" 1x) }`],
  [
    `/* url(//x */ a::before { content: "url(a)"; top: 1px }`,
    `/* url(//x */ a::before { content: "url(a)"; top: 1px }`,
  ],
  [`a { content: "\n url(//x) }`, `a { content: "\n none(//x) }`],
  [`.\\31 0.url > a:is(b) { width: calc(1px + 2em) }`, `.\\31 0.url > a:is(b) { width: calc(1px + 2em) }`],
])("of %s nothing is loaded from elsewhere", (css, safe) => {
  expect(keepLocalCss(css)).toBe(safe);
});
