import { memoize } from "es-toolkit";
import type { TextAttributes, TextOp } from "../../../../commons/index.ts";

/** Thousands of tokens are of a few dozen kinds. */
const toAttributes = memoize((className: string): TextAttributes =>
  Object.fromEntries(className.split(/\s+/).map((name) => [`style-${name}`, true])),
);

/** Only a span with nothing but text colours it; a token made of others passes nothing on. */
function getTokenAttributes(text: Node): TextAttributes | undefined {
  const className = text.previousSibling || text.nextSibling ? "" : text.parentElement?.className.trim();
  return className ? toAttributes(className) : undefined;
}

/** The highlighter's markup as the runs of each line. A token that spans lines has a run in each of them. */
export function processHighlightHtml(html: string): TextOp[][] {
  // Nothing in a template loads or runs.
  const template = document.createElement("template");
  template.innerHTML = html;
  const walker = document.createTreeWalker(template.content, NodeFilter.SHOW_TEXT);
  const lines: TextOp[][] = [[]];
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const attributes = getTokenAttributes(node);
    for (const [index, insert] of (node.textContent ?? "").split("\n").entries()) {
      if (index > 0) lines.push([]);
      if (insert) lines.at(-1)?.push(attributes ? { insert, attributes } : { insert });
    }
  }
  return lines;
}
