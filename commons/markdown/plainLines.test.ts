import { expect, test } from "vitest";
import { outline } from "../testing/outline.ts";
import { doc2markdown } from "./doc2markdown.ts";
import lines from "./plainLines.txt?raw";
import { readMarkdown } from "./readMarkdown.ts";

const tools = { html2Doc: () => undefined, htmlDecode: (text: string) => text };

/** Chats, invoices, shell histories and timetables, in which nothing was meant as Markdown. */
test.each([{ isPasted: true }, {}])("everyday lines stay what they are, read with %j", (options) => {
  const read = (markdown: string) => outline(readMarkdown(markdown, options, tools))?.join("¶");
  const changed = lines
    .trim()
    .split("\n")
    .flatMap((line) => {
      const written = doc2markdown(readMarkdown(line, options, tools));
      return read(line) === line && read(written) === line ? [] : [[line, read(line), written]];
    });
  expect(changed).toEqual([]);
});

test.each<[markdown: string, file: string, pasted?: string]>([
  ["the <title> and <source> of a </div>", "the <title> and <source> of a </div>"],
  ["H<sub>2</sub>O<br>2", "H‹sub|2›O⏎2"],
  ["<u>a</u> <div>", "a <div>", "<u>a</u> <div>"],
  ["a\n\n<branch>\n**b**", "a¶<branch>⏎‹bold|b›"],
  [
    "|`a`|<user>|\n|-|-|\n|<b>c</b>|<c>|",
    "table(2) ‹code|a› ¦ <user> ¦ c ¦ <c>",
    "table(2) ‹code|a› ¦ <user> ¦ <b>c</b> ¦ <c>",
  ],
  ["`</title>` ends a <title>", "‹code|</title>› ends a <title>"],
  ["[Tom]: no\n[Tom]: yes\n- [Tom]: well", "[Tom]: no¶[Tom]: yes¶L1:• [Tom]: well"],
  [
    "[1], [a][]\n\n[1]: http://b.c\n[a]: LICENSE\n[^1]: Smith",
    "‹http://b.c|1›, ‹LICENSE|a›¶[^1]: Smith",
    "‹http://b.c|1›, [a][]¶[a]: LICENSE¶[^1]: Smith",
  ],
  ["<https://a.b/c> [d](<e f>)", "‹https://a.b/c|https://a.b/c› ‹e f|d›"],
])("%s", (markdown, file, pasted = file) => {
  expect(outline(readMarkdown(markdown, {}, tools))?.join("¶")).toBe(file);
  expect(outline(readMarkdown(markdown, { isPasted: true }, tools))?.join("¶")).toBe(pasted);
});
