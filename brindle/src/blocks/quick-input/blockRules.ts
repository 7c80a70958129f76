/** Rules that change what kind of block a line is. */
import { uniq } from "es-toolkit";
import { getLanguageNameByInput, threadsOfBlock } from "../../../../commons/index.ts";
import { FILL_CHAR } from "../../constant/characters.ts";
import { BLOCK_TYPE, BOX_TYPE, EMBED_TYPE } from "../../interface/enums.ts";
import { blockData2DocBlock, createBlockData, createEmbedBlockData, saveData } from "../blockData.ts";
import { notify } from "../blockHooks.ts";
import { isInComplexBlock, isList } from "../blockKinds.ts";
import { insertBoxToBlock } from "../box/boxActions.ts";
import {
  getAllBlocksInComplexBlock,
  getBlockIndex,
  getNextBlock,
  getParentContainer,
} from "../container/navigation.ts";
import { isCheckbox, isOrdered, isTextOnly } from "../list/listElement.ts";
import { fixBrotherListStart } from "../list/pageLists.ts";
import { deleteBlockText, unfoldHeading } from "../selection/blockTextEdits.ts";
import { selectBlock } from "../selection/selectBlocks.ts";
import type { QuickInputContext, QuickInputRule } from "./QuickInputRule.ts";

const DIAGRAM_FENCES = new Map([
  ["mermaid", EMBED_TYPE.MERMAID],
  ["plantuml", EMBED_TYPE.PLANTUML],
  ["uml", EMBED_TYPE.PLANTUML],
  ["flow", EMBED_TYPE.FLOWCHART],
  ["flowchart", EMBED_TYPE.FLOWCHART],
]);

export const checkbox: QuickInputRule = (context) =>
  context.before === "[] " && convert(context, "toCheckbox", { on: true });

export const heading: QuickInputRule = (context) =>
  /^#{1,8} $/.test(context.before) && convert(context, `toHeading${context.before.length - 1}`, { keepHeading: true });

export const bulletList: QuickInputRule = (context) =>
  /^[*+-] $/.test(context.before) && convert(context, "toUnorderedList", { level: 1 });

export const numberedList: QuickInputRule = (context) => {
  const { editor, block, before } = context;
  if (!/^\d+\. $/.test(before)) return false;
  if (!isList(block) || !isOrdered(block) || isCheckbox(block)) {
    const start = Number.parseInt(before, 10) || 1;
    return convert(context, "toOrderedList", { level: 1, start, quoted: editor.isBlockQuoted(block) });
  }
  if (!isTextOnly(block)) return false;
  // A further paragraph of a numbered list gets its number back.
  editor.inUndoGroup(() => {
    deleteBlockText(block, 0, before.length);
    editor.updateBlockData(block, { ...saveData(block), textOnly: undefined }, { updateBlock: true });
    fixBrotherListStart(editor, block, { fromUndo: false, resetStart: false });
    selectBlock(block, 0);
  });
  return true;
};

export const quote: QuickInputRule = ({ editor, block, before }) => {
  if (before !== "> ") return false;
  editor.inUndoGroup(() => {
    deleteBlockText(block, 0, before.length);
    editor.setBlockQuoted(block, true);
    selectBlock(block, 0);
  });
  return true;
};

export const horizontalRule: QuickInputRule = (context) =>
  context.before === "---" && replaceByEmbed(context, EMBED_TYPE.HR);

/** Three backticks and perhaps a language. Text after the caret becomes the code. */
export const codeFence: QuickInputRule = (context) => {
  const { editor, block, before, after } = context;
  if (!/^```(?!`)/.test(before) || isInComplexBlock(block)) return false;
  const name = before.slice(3).trim();
  const diagram = DIAGRAM_FENCES.get(name);
  if (diagram) return editAsEmbed(context, diagram, `${diagram}Text`);
  // Code holds no marks, so what was said about the text is then about the block.
  const comments = uniq(threadsOfBlock(blockData2DocBlock(saveData(block))).map(String));
  const fields = { language: name && getLanguageNameByInput(name), code: after.toPlainText(), comments };
  editor.inUndoGroup(() => {
    unfoldHeading(block);
    if (!getNextBlock(block)) editor.insertTextBlock(getParentContainer(block), -1, "");
    selectBlock(editor.replaceBlock(block, createBlockData(editor, BLOCK_TYPE.CODE, fields, block.id)), 0);
  });
  return true;
};

export const formulaBlock: QuickInputRule = (context) =>
  context.before === "$$" && editAsEmbed(context, EMBED_TYPE.MATHJAX, "mathjaxText");

/** Titles between bars become the first row of a table. Text after the caret moves below it. */
export const tableRow: QuickInputRule = ({ editor, block, before, after }) => {
  if (!/^\|.+\|$/.test(before) || isInComplexBlock(block)) return false;
  const titles = before.split("|").filter((piece) => piece.trim());
  // A box has no plain text that a title could keep.
  if (titles.length === 0 || before.includes(FILL_CHAR)) return false;
  editor.inUndoGroup(() => {
    unfoldHeading(block);
    if (after.getLength() > 0 || !getNextBlock(block))
      editor.insertTextBlock(getParentContainer(block), getBlockIndex(block) + 1, after);
    const data = createBlockData(editor, BLOCK_TYPE.TABLE, { rows: 3, cols: titles.length }, block.id);
    getAllBlocksInComplexBlock(editor.replaceBlock(block, data)).forEach((line, index) => {
      const title = titles[index];
      if (title) editor.insertBlockText(line, 0, title);
      else if (index === titles.length) selectBlock(line, 0);
    });
  });
  return true;
};

export const tableOfContents: QuickInputRule = (context) =>
  context.before.trim().toLowerCase() === "[toc]" && replaceByEmbed(context, EMBED_TYPE.TOC);

export const lineBreak: QuickInputRule = ({ editor, block, before }) => {
  editor.inUndoGroup(() => {
    insertBoxToBlock(editor, block, before.length, BOX_TYPE.BR, null);
    selectBlock(block, before.length + 1);
  });
  return true;
};

/** The text before the caret was the pattern; the new block gets the rest. */
function convert({ editor, block, after }: QuickInputContext, command: string, params: object): true {
  const { id } = block;
  // "#" and "+" are triggers of lists too.
  editor.closeAutoSuggest();
  editor.executeBlockCommand(command, block, { ...params, richTextData: after });
  const converted = editor.getBlockById(id);
  if (converted) selectBlock(converted, 0);
  return true;
}

/** Opens the source of a new embed. Text after the caret becomes that source, as it becomes a code block's code. */
function editAsEmbed({ editor, block, after }: QuickInputContext, embedType: string, sourceField: string): true {
  const embed = editor.inUndoGroup(() => {
    unfoldHeading(block);
    if (!getNextBlock(block)) editor.insertTextBlock(getParentContainer(block), -1, "");
    const data = createEmbedBlockData(editor, embedType, { [sourceField]: after.toPlainText() }, block.id);
    return editor.replaceBlock(block, data, { focusToBlock: true });
  });
  notify(embed, "edit", "new");
  return true;
}

/** Text after the caret moves to the paragraph below the embed. */
function replaceByEmbed({ editor, block, after }: QuickInputContext, embedType: string): true {
  editor.inUndoGroup(() => {
    unfoldHeading(block);
    const paragraph = editor.insertTextBlock(getParentContainer(block), getBlockIndex(block) + 1, after);
    editor.replaceBlock(block, createEmbedBlockData(editor, embedType, {}, block.id), { fromUndo: false });
    selectBlock(paragraph, 0);
  });
  return true;
}
