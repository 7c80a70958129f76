import type { TextChangeOp } from "../../../commons/index.ts";
import { isCJK, isLetter, isNumber, isSpace } from "../utils/char.ts";

/** What kind of typing a text change was. Changes of one kind in a row make one undo step. */
export interface TypingKind {
  /** Empty when the texts differ in format only. */
  textType: string;
  /** The change starts a step whatever came before it. */
  begin: boolean;
}

function classOf(text: string): string {
  const first = text.charAt(0);
  if (isCJK(first)) return `cjk_${text}`;
  if (isNumber(first)) return "number";
  if (isSpace(first)) return "space";
  return isLetter(first) ? "letter" : "unknown";
}

export function calType(change: readonly TextChangeOp[]): TypingKind {
  const tags = new Set<string>();
  let begin = false;
  let skipDelete = false;
  for (const op of change) {
    if (op.insert === " ") {
      tags.add("insert_letter");
    } else if (op.insert?.startsWith(" ")) {
      begin = skipDelete = true;
      tags.add(`insert_${classOf(op.insert.slice(1))}`);
    } else if (op.insert) {
      tags.add(`insert_${classOf(op.insert)}`);
    } else if (op.delete) {
      if (!skipDelete) tags.add("delete");
      skipDelete = false;
    }
  }
  return { textType: [...tags].join("|"), begin };
}
