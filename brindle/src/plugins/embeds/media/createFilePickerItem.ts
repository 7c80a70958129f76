import { isBlockRemoved } from "../../../blocks/blockKinds.ts";
import { getParentContainer } from "../../../blocks/container/navigation.ts";
import { getMenuInsertIndex } from "../../../blocks/TextBlock.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getCurrentCommandBlock, selectCurrentCommandTargetBlock } from "../../../editor/registry.ts";
import type { BlockMenuItem } from "../../../interface/CommandItem.ts";
import { uploadResource as pickFiles } from "../../../utils/file.ts";

/** A block menu entry that opens the system's file dialog and inserts one embed for each chosen file. */
export function createFilePickerItem(embedType: string, look: Omit<BlockMenuItem, "id" | "onClick">): BlockMenuItem {
  const onClick = async (editor: Editor) => {
    const block = getCurrentCommandBlock();
    selectCurrentCommandTargetBlock();
    const files = await pickFiles(editor.getAccepts(embedType), { multiple: true });
    if (!isBlockRemoved(block))
      editor.insertMediaFiles(getParentContainer(block), files, getMenuInsertIndex(block), embedType);
  };
  return { id: "", ...look, onClick };
}
