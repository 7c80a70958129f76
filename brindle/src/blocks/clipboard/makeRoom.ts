import { pick } from "es-toolkit";
import type { Editor } from "../../editor/Editor.ts";
import { isEmptyTextBlock, saveData } from "../blockData.ts";
import { isList } from "../blockKinds.ts";
import { type BlockSelection, hasBlocks } from "../selection/SelectionDetail.ts";

/** Deletes what is selected, text or cells, and answers the caret. Call it only once it is certain what goes in. */
export function makeRoom(editor: Editor): BlockSelection | null {
  if (!editor.getSelectionDetail().collapsed) editor.clearSelectedContents();
  const caret = editor.getSelectionDetail();
  return hasBlocks(caret) ? caret : null;
}

const ITEM_FIELDS = ["type", "groupId", "start", "level", "ordered", "checkbox", "textOnly", "quoted"];

/** What makes an item of each line that is pasted into one that is still empty. */
export function getBegunItem(block: HTMLElement): object | undefined {
  return isList(block) && isEmptyTextBlock(block) ? pick(saveData(block), ITEM_FIELDS) : undefined;
}
