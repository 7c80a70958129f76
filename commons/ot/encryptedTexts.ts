// An encrypted text is written in a field of its own, and stored whole without a step of the undo history. A merge can't
// follow its letters, so one side's text stays as it is.
import { isEqual, omit, pick } from "es-toolkit";
import { blocksInOrder } from "../doc/commentThreads.ts";
import { type DocBlock, type DocData, type EmbedData, isEmbedDocBlock } from "../doc/DocData.ts";
import { updateBlockOp } from "./blockOps.ts";
import { composeOps, type DocOp } from "./DocType.ts";

/** The embed type of a text that its owner may put under a password. */
export const ENCRYPT_TEXT = "encrypt-text";

const TEXT_FIELDS = ["realText", "hasPassword", "prompt", "showPromptForAll"];

interface EncryptedText {
  key: string;
  index: number;
  block: DocBlock;
  data: EmbedData;
}

type EncryptedTexts = ReadonlyMap<string, EncryptedText>;

/** By the ids of their blocks. */
function readEncryptedTexts(doc: DocData): EncryptedTexts {
  const texts = new Map<string, EncryptedText>();
  for (const { key, index, block } of blocksInOrder(doc)) {
    if (!isEmbedDocBlock(block) || block.embedType !== ENCRYPT_TEXT) continue;
    texts.set(block.id, { key, index, block, data: block.embedData });
  }
  return texts;
}

/** Tells where the texts of `from` are in another state. */
function createFinder(from: EncryptedTexts, to: EncryptedTexts): (text: EncryptedText) => EncryptedText | undefined {
  // A move gives a text a new block, and so does a copy, but then both are there.
  const moved = new Map<unknown, EncryptedText>();
  for (const text of to.values())
    if (!from.has(text.block.id) && !moved.has(text.data.id)) moved.set(text.data.id, text);
  return ({ block, data }) => to.get(block.id) ?? (data.id === undefined ? undefined : moved.get(data.id));
}

function isSameText({ data: one }: EncryptedText, { data: other }: EncryptedText): boolean {
  return (one.realText ?? "") === (other.realText ?? "") && !one.hasPassword === !other.hasPassword;
}

/** Gives a text of the document the content and the password of another state. */
function takeTextOp({ key, index, block, data }: EncryptedText, { data: wanted }: EncryptedText): DocOp {
  const embedData = { ...omit(data, TEXT_FIELDS), ...pick(wanted, TEXT_FIELDS) };
  return isEqual(embedData, data) ? null : updateBlockOp(key, index, block, { ...block, embedData });
}

/** Of two who have written in one text: a password stays on, and else the text stays that was there first. */
function isMineKept(mine: EncryptedText, theirs: EncryptedText): boolean {
  return Boolean(mine.data.hasPassword) && !theirs.data.hasPassword;
}

/** What has to be done after a merge so that each encrypted text is the one that stays. */
export function settleEncryptedTexts(base: DocData, mine: DocData, theirs: DocData, merge: () => DocData): DocOp {
  const texts = readEncryptedTexts(base);
  if (texts.size === 0) return null;
  const finders = [mine, theirs, merge()].map((state) => createFinder(texts, readEncryptedTexts(state)));
  return composeOps(
    Array.from(texts.values(), (before) => {
      const [myText, theirText, present] = finders.map((find) => find(before));
      if (!myText || !theirText || !present) return null;
      const isMine = isSameText(theirText, before) || (!isSameText(myText, before) && isMineKept(myText, theirText));
      return takeTextOp(present, isMine ? myText : theirText);
    }),
  );
}

/** The texts that a merge gives up although somebody has written them. */
export function findOverruledTexts(base: DocData, mine: DocData, theirs: DocData): DocBlock[] {
  const texts = readEncryptedTexts(base);
  if (texts.size === 0) return [];
  const finders = [mine, theirs].map((state) => createFinder(texts, readEncryptedTexts(state)));
  return Array.from(texts.values()).flatMap((before) => {
    const [myText, theirText] = finders.map((find) => find(before));
    if (!myText || isSameText(myText, before)) return [];
    if (!theirText) return [myText.block];
    if (isSameText(theirText, before) || isSameText(myText, theirText)) return [];
    return [isMineKept(myText, theirText) ? theirText.block : myText.block];
  });
}

/**
 * Puts the passwords on again that texts have lost since `before`.
 * @param readAfter Only called when there are any.
 */
export function keepPasswords(before: DocData, readAfter: () => DocData | undefined): DocOp {
  const texts = readEncryptedTexts(before);
  const locked = Array.from(texts.values()).filter(({ data }) => data.hasPassword);
  const after = locked.length > 0 ? readAfter() : undefined;
  if (!after) return null;
  const find = createFinder(texts, readEncryptedTexts(after));
  return composeOps(
    locked.map((text) => {
      const now = find(text);
      return now && !now.data.hasPassword ? takeTextOp(now, text) : null;
    }),
  );
}

/** Whether going from `base` to `target` would take away an encrypted text that has been written by now. */
export function removesWrittenText(base: DocData, target: DocData, present: DocData): boolean {
  const texts = readEncryptedTexts(base);
  if (texts.size === 0) return false;
  const [findLeft, findNow] = [target, present].map((state) => createFinder(texts, readEncryptedTexts(state)));
  return Array.from(texts.values()).some((text) => {
    const written = findNow?.(text);
    return written !== undefined && !isSameText(written, text) && !findLeft?.(text);
  });
}
