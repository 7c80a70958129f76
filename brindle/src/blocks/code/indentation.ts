import type { Editor } from "../../editor/Editor.ts";
import { getBlockPlainText } from "../blockData.ts";
import { isCodeLineBlock } from "../blockKinds.ts";
import { getAllBlocks, getBlockIndex, getParentContainer, inSameContainer } from "../container/navigation.ts";
import { deleteBlockText, insertBlockText } from "../selection/blockTextEdits.ts";
import type { BlockSelection } from "../selection/SelectionDetail.ts";

const DEFAULT_TAB_SIZE = 4;
const MAX_TAB_SIZE = 16;

/** In spaces. */
export function getTabSize({ options: { codeTabSize = 0 } }: Editor): number {
  return codeTabSize >= 1 ? Math.min(Math.floor(codeTabSize), MAX_TAB_SIZE) : DEFAULT_TAB_SIZE;
}

/** Moves several selected lines of one code block by a tab. False for any other selection. */
export function indentCodeLines(editor: Editor, detail: BlockSelection, outwards: boolean): boolean {
  const { startBlock, endBlock, endOffset } = detail;
  if (!isCodeLineBlock(startBlock) || !inSameContainer(startBlock, endBlock)) return false;
  const end = getBlockIndex(endBlock) + (endOffset === 0 ? 0 : 1);
  const lines = getAllBlocks(getParentContainer(startBlock)).slice(getBlockIndex(startBlock), end);
  const size = getTabSize(editor);
  editor.inUndoGroup(() => {
    for (const line of lines.filter(isCodeLineBlock)) {
      const text = getBlockPlainText(line);
      const [blanks] = new RegExp(`^( {1,${size}}|\\t)`).exec(text) ?? [];
      if (outwards && blanks) deleteBlockText(line, 0, blanks.length);
      else if (!outwards && text) insertBlockText(line, 0, " ".repeat(size));
    }
  });
  return true;
}
