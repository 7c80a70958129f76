import { randomBytes } from "node:crypto";
import { html } from "../pages/Markup.ts";

const LINE = /^(## |- |> |\[[ x]\] )?(.*)$/s;
const TABLE_WIDTH = 450;

/** A sample as the page of a note that is not co-edited. */
export function articlePage(title: string, text: string): string {
  const elements = linesOf(text).map(({ prefix, words }) => {
    if (prefix === "## ") return html`<h2>${words}</h2>`;
    if (prefix === "> ") return html`<blockquote>${words}</blockquote>`;
    return prefix
      ? html`<ul>
          <li>${words}</li>
        </ul>`
      : html`<p>${words}</p>`;
  });
  const page = html`<!doctype html>
    <html>
      <head>
        <meta charset="utf-8" />
        <title>${title}</title>
      </head>
      <body>
        ${elements}
      </body>
    </html>`;
  return page.text.replaceAll(/<\/ul>\s*<ul>/g, "");
}

/** A sample as the document of a co-edited note. Lines like "|a|b|" are the rows of a table. */
export function articleDocument(title: string, text: string): object {
  const block = (words: string, fields: object) => ({
    id: blockId(),
    type: "text",
    text: words ? [{ insert: words }] : [],
    ...fields,
  });
  let groupId = blockId();
  const cells: Record<string, object[]> = {};
  const table = (lines: string) => {
    const rows = lines.split("\n").map((row) => row.split("|").slice(1, -1));
    const children = rows.flat().map((words) => {
      const id = blockId();
      cells[id] = [block(words, {})];
      return id;
    });
    const cols = children.length / rows.length;
    const colsWidth = Array.from({ length: cols }, () => TABLE_WIDTH / cols);
    return { id: blockId(), type: "table", rows: rows.length, cols, children, colsWidth, hasRowTitle: true };
  };
  const body = linesOf(text).map(({ prefix, words }) => {
    const item = { type: "list", level: 1, ordered: false, start: 1, groupId };
    if (prefix === "- ") return block(words, item);
    if (prefix.startsWith("[")) return block(words, { ...item, checkbox: prefix === "[x] " ? "checked" : "unchecked" });
    groupId = blockId();
    if (words.startsWith("|")) return table(words);
    return block(words, prefix === "## " ? { heading: 2 } : { quoted: prefix === "> " });
  });
  return { blocks: [block(title, { heading: 1 }), ...body], ...cells, comments: {}, meta: {} };
}

function linesOf(text: string): { prefix: string; words: string }[] {
  return text.split(/(?<!\|)\n|\n(?!\|)/).map((line) => {
    const [, prefix = "", words = ""] = LINE.exec(line) ?? [];
    return { prefix, words };
  });
}

function blockId(): string {
  return `_${randomBytes(6).toString("base64url").replaceAll("-", "_")}`;
}
