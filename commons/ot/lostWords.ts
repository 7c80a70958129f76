import { once, sortBy } from "es-toolkit";
import { getContainerBlocks, isContainerKey, type DocBlock, type DocData, type TextOp } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { toPlainText } from "../text/richText.ts";
import { insertBlockOp } from "./blockOps.ts";
import { findChanges, findPlace, isWordEdge, textOf, wasRemoved, type Branch, type Change } from "./branches.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

function wordsOf(text: string): string[] {
  return Array.from(segmenter.segment(text)).flatMap(({ segment, isWordLike }) => (isWordLike ? [segment] : []));
}

function readWords(blocks: Iterable<DocBlock>): Set<string> {
  return new Set([...blocks].flatMap((block) => wordsOf(textOf(block))));
}

function allBlocks(doc: DocData): DocBlock[] {
  return Object.keys(doc).flatMap((key) => (isContainerKey(doc, key) ? (getContainerBlocks(doc, key) ?? []) : []));
}

/** Whether there is a whole word between two places, and not only the end of one that began before. */
function hasWord(text: string, from: number, to: number): boolean {
  let [start, end] = [from, to];
  while (start < end && !isWordEdge(text, start)) start++;
  while (start < end && !isWordEdge(text, end)) end--;
  return /\p{Lo}|\S{3}/u.test(text.slice(start, end));
}

/** What an edit puts into a text, but for single letters: those mend a word, or were typed as the line went. */
function findTyped(block: DocBlock | undefined, edit: Change): TextOp[][] {
  const edited = RichTextType.apply(block?.text ?? [], edit);
  const whole = toPlainText(edited as TextOp[]);
  const typed: TextOp[][] = [];
  let start = 0;
  let end = 0;
  for (const { insert, retain = 0 } of [...edit, { retain: 0 }]) {
    if (insert !== undefined) {
      end += insert.length;
      continue;
    }
    if (hasWord(whole, start, end)) {
      while (/\s/.test(whole.charAt(start))) start++;
      const cut = [{ delete: start }, { retain: end - start }, { delete: whole.length - end }];
      typed.push(RichTextType.apply(edited, cut) as TextOp[]);
    }
    start = end += retain;
  }
  return typed;
}

/** A new line where the block `id` was. */
function insertLineOp(base: DocData, merged: DocData, id: string, text: TextOp[]): DocOp {
  const place = findPlace(base, id);
  const lines = place && getContainerBlocks(merged, place.key);
  if (!lines) return null;
  const above = new Set((getContainerBlocks(base, place.key) ?? []).slice(0, place.index).map((block) => block.id));
  const index = lines.findLastIndex((line) => above.has(line.id)) + 1;
  return insertBlockOp(place.key, index, { ...createTextBlockData(), text });
}

/**
 * A removal beats what others write in the removed line meanwhile. Their words get a line of their own there, unless
 * they have found another place. The arguments are those of `followTexts`.
 */
export function keepLostWords(base: DocData, mine: Branch, theirs: Branch, merged: DocData): DocOp {
  const [own, others] = [findChanges(base, mine), findChanges(base, theirs)];
  const dropped = [
    { writing: own, removing: others },
    { writing: others, removing: own },
  ].flatMap(({ writing, removing }) => {
    const readSides = once(() => [removing.before, removing.after].map((blocks) => readWords(blocks.values())));
    const edits = [...writing.edits].filter(([id]) => wasRemoved(removing, id));
    return edits.map(([id, edit]) => ({ id, typed: findTyped(removing.before.get(id), edit), readSides }));
  });
  if (dropped.length === 0) return null;

  const lines = allBlocks(base);
  const unchanged = new Set(lines);
  const present = readWords(allBlocks(merged).filter((block) => !unchanged.has(block)));
  const ops: DocOp[] = [];
  let result = merged;
  // From the last to the first, since each goes right behind the line above it.
  const places = new Map(lines.map((block, index) => [block.id, index]));
  for (const { id, typed, readSides } of sortBy(dropped, [({ id }) => -(places.get(id) ?? 0)])) {
    if (typed.length === 0) continue;
    const [before, after] = readSides();
    // What was joined to the removed line may hold words that its remover has deleted where they were.
    const isLost = (word: string) => !present.has(word) && (!before?.has(word) || after?.has(word));
    for (const text of typed.toReversed()) {
      if (!wordsOf(toPlainText(text)).some(isLost)) continue;
      const op = insertLineOp(base, result, id, text);
      result = DocType.apply(result, op);
      ops.push(op);
    }
  }
  return composeOps(ops);
}
