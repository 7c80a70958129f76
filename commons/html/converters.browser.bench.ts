import { test } from "vitest";
import { doc2markdown } from "../markdown/doc2markdown.ts";
import { html2Doc, markdown2Doc } from "./html2Doc.ts";

function timed<T>(name: string, work: () => T): T {
  const start = performance.now();
  const result = work();
  console.log(`${name}: ${Math.round(performance.now() - start)} ms`);
  return result;
}

test("converters", () => {
  const section = `## A heading\n\n${"Some **bold** words, a [link](http://notes.lan/a) and `code` in a line of text. ".repeat(3)}\n\n* one\n   * two\n\n\`\`\`js\nlet a = 1;\n\`\`\`\n\n`;
  const doc = timed("1 MB of Markdown to a document", () => markdown2Doc(section.repeat(1_000_000 / section.length)));
  timed("and back", () => doc2markdown(doc));
  timed("100 kB in one paragraph", () => markdown2Doc("Some **bold** words and `code` in a line. ".repeat(2500)));
  timed("1,000 paragraphs of HTML", () =>
    html2Doc('<p>Some <b>bold</b> words and a <a href="http://notes.lan">link</a>.</p>'.repeat(1000)),
  );
});
