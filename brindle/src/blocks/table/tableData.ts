// Between a table block and its data. Every change of a table is new data, which is stored and then drawn like that of
// an undo or of another user.
import { getEditor } from "../../editor/registry.ts";
import { saveData } from "../blockData.ts";
import type { NewCells } from "./reshaping.ts";
import type { TableFields } from "./TableCellGrid.ts";
import { getDefaultCellWidth } from "./tableElement.ts";

/** A table block on the page has valid fields: a damaged one shows as a placeholder. */
export function readTable(block: HTMLElement): TableFields {
  return saveData(block) as unknown as TableFields;
}

/** Does nothing, and answers false, for a table that may not be changed. */
export function changeTable(block: HTMLElement, change: (data: TableFields, fresh: NewCells) => TableFields): boolean {
  const editor = getEditor(block);
  if (!editor.isBlockWritable(block)) return false;
  const fresh = { create: () => editor.createEmptyChildContainerData(), width: getDefaultCellWidth(editor) };
  editor.updateBlockData(block, change(readTable(block), fresh), { updateBlock: true });
  return true;
}
