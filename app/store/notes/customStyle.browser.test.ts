import { expect, test } from "vitest";
import { markdown2Doc } from "../../../commons/index.ts";
import { loadCustomDataFromDoc } from "./customStyle.ts";

function apply(title: string, ...blocks: [language: string, code: string][]): string | undefined {
  const fenced = blocks.map(([language, code]) => `\`\`\`${language}\n${code}\n\`\`\``);
  loadCustomDataFromDoc(markdown2Doc([`# ${title}`, ...fenced].join("\n\n")));
  return document.getElementById("orvella-user-custom-style")?.textContent;
}

test("the style note's CSS blocks style the page until the note is renamed", () => {
  apply(
    "orvella.custom",
    ["css", "body {\n  opacity: 0.5;\n}"],
    ["js", "body { top: 1px }"],
    ["CSS", "body { order: 3 }"],
  );
  expect(getComputedStyle(document.body)).toMatchObject({ opacity: "0.5", order: "3", top: "auto" });
  expect(apply("Orvella.custom", ["css", "body { order: 3 }"])).toBe("");
});
