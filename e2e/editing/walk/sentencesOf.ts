import type { DocBlock, TextOp } from "../../../commons/index.ts";

/** What stands for the boxes in a text: one letter for each. */
const FIRST_BOX = 0xe000;
const SENTENCE = /<\d+>|\d+ |[a-z]{2} |[\ue000-\uf8ff]/g;

/** No two are alike. By turns they look like "<4>", like "5 " or like "ab ", or are a link to a note. */
export function createSentence(count: number): string {
  const letterAt = (place: number) => String.fromCharCode(97 + (place % 26));
  const forms = [`<${count}>`, `${count} `, `${letterAt(count / 104)}${letterAt(count / 4)} `];
  return forms[count % 4] ?? String.fromCharCode(FIRST_BOX + count);
}

export function runOf(sentence: string): TextOp {
  const code = sentence.charCodeAt(0);
  if (code < FIRST_BOX) return { insert: sentence };
  const name = String(code - FIRST_BOX);
  return { insert: " ", attributes: { box: true, type: "link", id: `_box${name}`, name } };
}

function readRun({ insert, attributes }: TextOp): string {
  return attributes?.box ? String.fromCharCode(FIRST_BOX + Number(attributes.name)) : insert;
}

export function textOf({ text = [] }: DocBlock): string {
  return text.map(readRun).join("");
}

function findSentences(text: string): string[] {
  return text.match(SENTENCE) ?? [];
}

export function sentencesOf(block: DocBlock): string[] {
  return findSentences(textOf(block));
}

/** Those that anything has ever held, such as the writes of a history. */
export function sentencesIn(value: unknown): string[] {
  const isRun = (part: unknown): part is TextOp => typeof part === "object" && part !== null && "insert" in part;
  return findSentences(JSON.stringify(value, (_key, part: unknown) => (isRun(part) ? readRun(part) : part)));
}
