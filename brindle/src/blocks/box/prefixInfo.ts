import type { Editor } from "../../editor/Editor.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { isBoxRun } from "../../text/textRuns.ts";
import { readBlockText } from "../blockData.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";

/** Where a trigger stands before the caret, and what has been typed behind it. */
export interface PrefixInfo {
  /** The offset of its last occurrence; -1 without one. */
  index: number;
  /** All text behind it, also that after the caret. */
  keywords: string;
  /** The units from `index` to the caret. A box counts one, so `maxCount` is the same. */
  count: number;
  maxCount: number;
}

/** The text between the last line break and the offset, with a fill character for each other box. */
export function getLineBefore(block: HTMLElement, offset: number): string {
  const { ops } = readBlockText(block).split(offset)[0];
  const lineBreak = ops.findLastIndex((run) => isBoxRun(run) && run.attributes?.type === BOX_TYPE.BR);
  return new RichTextDocument(ops.slice(lineBreak + 1)).toPlainTextWithFillChar();
}

type Caret = Pick<SelectionDetail, "startBlock" | "startOffset">;

/** Whoever types this has given up on the suggestions. */
const GIVE_UP = "   ";

export function getPrefixInfo({ startBlock, startOffset = 0 }: Caret, prefix: string | undefined): PrefixInfo {
  const text = startBlock && isTextTypeBlock(startBlock) ? readBlockText(startBlock).toPlainText() : "";
  const before = text.slice(0, startOffset);
  const index = prefix && !before.endsWith(GIVE_UP) ? before.lastIndexOf(prefix) : -1;
  if (!prefix || index < 0) return { index: -1, keywords: "", count: 0, maxCount: 0 };
  const count = before.length - index;
  return { index, keywords: text.slice(index + prefix.length), count, maxCount: count };
}

/** Deletes the trigger and what was typed behind it. @returns whether it was there. */
export function deletePrefix(editor: Editor, caret: Caret, block: HTMLElement, prefix: string | undefined): boolean {
  const { index, count } = getPrefixInfo(caret, prefix);
  if (index < 0 || caret.startBlock !== block) return false;
  editor.deleteBlockText(block, index, index + count);
  return true;
}
