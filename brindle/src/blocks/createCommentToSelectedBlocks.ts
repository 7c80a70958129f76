import { dropRightWhile, dropWhile } from "es-toolkit";
import type { Editor } from "../editor/Editor.ts";
import { executeTextCommand, getBlockAbstract } from "./blockHooks.ts";
import { getParentComplexBlock, isCodeLineBlock, isTextTypeBlock } from "./blockKinds.ts";
import { getBlockTextLength, toText } from "./blockText.ts";
import type { SelectedBlockRange } from "./selection/SelectionDetail.ts";

function coversNothing({ block, start, end }: SelectedBlockRange): boolean {
  return isTextTypeBlock(block) && start === (end < 0 ? getBlockTextLength(block) : end);
}

/** One thread for all that is selected: text at either end is marked by the character, the rest block by block. */
export function createCommentToSelectedBlocks(editor: Editor, selected: SelectedBlockRange[]): string[] {
  const entries = dropRightWhile(dropWhile(selected, coversNothing), coversNothing);
  const [first] = entries;
  if (!first) return [];
  // A line of code holds no marks.
  const whole = isCodeLineBlock(first.block) ? getParentComplexBlock(first.block) : null;
  if (whole || (entries.length === 1 && !isTextTypeBlock(first.block)))
    return [editor.addBlockComment(whole ?? first.block)];

  const abstract = entries.map(({ block, start, end }) =>
    isTextTypeBlock(block) ? toText(block, start, end) : getBlockAbstract(block),
  );
  // Somebody else may delete the words before the comment is sent. It then belongs to their block.
  const content = { blocks: [], comments: {}, meta: { blockId: first.block.id } };
  const commentId = editor.createComment(null, null, content, abstract.join("\n"));
  for (const entry of entries) {
    const { block, start, end } = entry;
    const isEnd = entry === first || entry === entries.at(-1);
    if (isEnd && isTextTypeBlock(block)) executeTextCommand(block, "comment", start, end, { commentId });
    else editor.addCommentToBlock(block, commentId, { noEditComment: true });
  }
  editor.later(() => editor.editComment(commentId));
  return [commentId];
}
