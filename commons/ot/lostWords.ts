import { once, sortBy } from "es-toolkit";
import { getContainerBlocks, type DocBlock, type DocData, type TextOp } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { genId } from "../doc/genId.ts";
import { toPlainText } from "../text/richText.ts";
import { deleteBlockOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { findChanges, findPlace, isWordEdge, readShown, textOf, wasRemoved } from "./branches.ts";
import type { Branch, Change } from "./branches.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { RichTextType } from "./RichTextType.ts";

const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

function wordsOf(text: string): string[] {
  return Array.from(segmenter.segment(text)).flatMap(({ segment, isWordLike }) => (isWordLike ? [segment] : []));
}

function readWords(blocks: Iterable<DocBlock>): Set<string> {
  return new Set([...blocks].flatMap((block) => wordsOf(textOf(block))));
}

/** Whether there is a whole word between two places, and not only the end of one that began before. */
function hasWord(text: string, from: number, to: number): boolean {
  let [start, end] = [from, to];
  while (start < end && !isWordEdge(text, start)) start++;
  while (start < end && !isWordEdge(text, end)) end--;
  return /\p{Lo}|\S{3}/u.test(text.slice(start, end));
}

/** What an edit puts into a text, but for single letters: those mend a word, or were typed as the line went. */
function findTyped(block: DocBlock | undefined, edit: Change): DocBlock[] {
  const edited = RichTextType.apply(block?.text ?? [], edit);
  const whole = toPlainText(edited as TextOp[]);
  const typed: DocBlock[] = [];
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
      typed.push({ ...createTextBlockData(), text: RichTextType.apply(edited, cut) as TextOp[] });
    }
    start = end += retain;
  }
  return typed;
}

/** Puts in a line where the block `id` stood in `doc`, or right behind what held it if that is no longer shown. */
function insertLineOp(doc: DocData, merged: DocData, id: string, line: DocBlock): DocOp {
  const [before, after] = [readShown(doc).holders, readShown(merged).holders];
  let place = findPlace(doc, id);
  while (place && !after.has(place.key)) {
    const holder = before.get(place.key);
    place = holder && findPlace(doc, holder.id);
  }
  if (!place) return null;
  const lines = getContainerBlocks(merged, place.key) ?? [];
  const above = new Set((getContainerBlocks(doc, place.key) ?? []).slice(0, place.index + 1).map((block) => block.id));
  const index = lines.findLastIndex((block) => above.has(block.id)) + 1;
  const type = after.get(place.key)?.type === "code" ? "code-line" : line.type === "code-line" ? "text" : line.type;
  return insertBlockOp(place.key, index, { ...line, id: genId(), type });
}

/** Leaves a text that is no longer shown as `remover` saw it: who takes the removal back must not get the words twice. */
function takeOutOp(remover: DocData, merged: DocData, id: string): DocOp {
  const place = findPlace(merged, id);
  if (!place || readShown(merged).holders.has(place.key)) return null;
  const lines = getContainerBlocks(merged, place.key) ?? [];
  const [block, known] = [lines[place.index], findPlace(remover, id)];
  const seen = known && getContainerBlocks(remover, known.key)?.[known.index];
  if (block && seen) return updateBlockOp(place.key, place.index, block, { ...block, text: seen.text });
  const blank = lines.length === 1 ? insertBlockOp(place.key, 0, createTextBlockData()) : null;
  return composeOps([deleteBlockOp(place.key, place.index), blank]);
}

/**
 * A removal beats what others write meanwhile in the lines that it takes away, by themselves or with the table, row or
 * code block that holds them. Their words get a line of their own there, unless they have found another place. The
 * arguments are those of `followTexts`.
 */
export function keepLostWords(base: DocData, mine: Branch, theirs: Branch, merged: DocData): DocOp {
  const [own, others] = [findChanges(base, mine), findChanges(base, theirs)];
  const isShown = readShown(merged).holders;
  const dropped = [
    { writer: mine.doc, writing: own, remover: theirs.doc, removing: others },
    { writer: theirs.doc, writing: others, remover: mine.doc, removing: own },
  ].flatMap(({ writer, writing, remover, removing }) => {
    const readSides = once(() => [removing.before, removing.after].map((blocks) => readWords(blocks.values())));
    const edits = [...writing.edits].filter(([id]) => wasRemoved(removing, id));
    const hidden = [...readShown(writer).holders.keys()].filter((key) => !isShown.has(key));
    const added = hidden.flatMap((key) => getContainerBlocks(writer, key) ?? []);
    const lines = [
      ...edits.map(([id, edit]) => ({ id, lines: findTyped(removing.before.get(id), edit) })),
      ...added
        .filter(({ id }) => !writing.before.has(id) && writing.after.has(id))
        .map((block) => ({ id: block.id, lines: [block] })),
    ];
    return lines.map((line) => ({ ...line, writer, remover, readSides }));
  });
  if (dropped.length === 0) return null;

  const unchanged = new Set(readShown(base).blocks);
  const present = readWords(readShown(merged).blocks.filter((block) => !unchanged.has(block)));
  const ops: DocOp[] = [];
  let result = merged;
  const add = (op: DocOp) => {
    result = DocType.apply(result, op);
    ops.push(op);
  };
  // From the last to the first, since each goes right behind the line above it.
  const places = new Map(readShown(base).blocks.map(({ id }, index) => [id, index]));
  for (const { doc } of [mine, theirs]) {
    let place = 0;
    for (const { id } of readShown(doc).blocks) {
      // A new line comes right behind the one above it.
      place = places.get(id) ?? place + 1e-6;
      places.set(id, place);
    }
  }
  for (const { id, lines, writer, remover, readSides } of sortBy(dropped, [({ id }) => -(places.get(id) ?? 0)])) {
    const [before, after] = readSides();
    // What was joined to the removed line may hold words that its remover has deleted where they were.
    const isLost = (word: string) => !present.has(word) && (!before?.has(word) || after?.has(word));
    const lost = lines.filter((line) => !line.text || wordsOf(textOf(line)).some(isLost));
    for (const line of lost.toReversed()) add(insertLineOp(writer, result, id, line));
    if (lost.length > 0) add(takeOutOp(remover, result, id));
  }
  return composeOps(ops);
}
