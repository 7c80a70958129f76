/** Rules that insert a picture. */
import { EMBED_TYPE } from "../../interface/enums.ts";
import { uploadResource as pickFiles } from "../../utils/file.ts";
import { isEmptyTextBlock } from "../blockData.ts";
import { isBlockRemoved } from "../blockKinds.ts";
import { getBlockIndex, getParentContainer } from "../container/navigation.ts";
import { deleteBlockText } from "../selection/blockTextEdits.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import type { QuickInputContext, QuickInputRule } from "./QuickInputRule.ts";

const EMPTY_IMAGE = "![] ";
/** The title in quotes is no part of the address. */
const IMAGE_LINK = /!\[[^\]]*\]\(\s*(https?:\S+?)(?:\s+"[^"]*")?\s*\) $/;
const AT_CARET = -2;

/** A paragraph that is left empty comes after the picture. */
function getInsertIndex(block: HTMLElement): number {
  return getBlockIndex(block) + (isEmptyTextBlock(block) ? 0 : 1);
}

function deleteTyped({ block, before }: QuickInputContext, length: number): void {
  deleteBlockText(block, before.length - length, before.length);
  selectBlock(block, before.length - length);
}

async function pickImage({ editor, block }: QuickInputContext): Promise<void> {
  const files = await pickFiles(editor.getAccepts(EMBED_TYPE.IMAGE));
  if (!isBlockRemoved(block))
    editor.insertMediaFiles(getParentContainer(block), files, getInsertIndex(block), EMBED_TYPE.IMAGE);
}

export const emptyImage: QuickInputRule = (context) => {
  const { editor, block, typed, before } = context;
  if (typed !== " " || !before.endsWith(EMPTY_IMAGE)) return false;
  editor.inUndoGroup(() => {
    deleteTyped(context, EMPTY_IMAGE.length);
    const [container, index] = [getParentContainer(block), getInsertIndex(block)];
    const { onSelectFileUpload } = editor.callbacks;
    if (onSelectFileUpload) onSelectFileUpload(editor, container, index, EMBED_TYPE.IMAGE);
    else if (editor.options.insertEmptyImageOnQuickInput) editor.insertEmptyImage(container, index);
    else void pickImage(context);
  });
  return true;
};

export const imageLink: QuickInputRule = (context) => {
  const { editor, typed, before } = context;
  const [match, address] = (typed === " " && before.endsWith(") ") && IMAGE_LINK.exec(before)) || [];
  if (!match || !address) return false;
  editor.inUndoGroup(() => {
    deleteTyped(context, match.length);
    editor.insertImage(null, address, AT_CARET, { breakText: true });
  });
  return true;
};
