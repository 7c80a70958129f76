/*
 * Defines a code block as a tool bar above one container of line blocks. Stored text is split into
 * lines when template data is made, createBlockContent builds the elements from that data, and
 * saveData joins the lines into one string again. Colours are asked for after building, after a
 * change of language and after a change in a line. Whatever is not defined here falls back to the
 * spread complexHooks.
 */
import { assert, genId, getLanguageNameByInput } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getCurrentCommandBlock, getEditor } from "../../editor/registry.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { t } from "../../locale/i18n.ts";
import { Icons } from "../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../utils/menuOrders.ts";
import type { BlockClass } from "../BlockClass.ts";
import { createBlockData } from "../blockData.ts";
import { getBlockContent, isContainer } from "../blockElement.ts";
import { getParentComplexBlock, isBlockRemoved } from "../blockKinds.ts";
import { createRange } from "../blockText.ts";
import { complexHooks, loadChildContainer } from "../complexHooks.ts";
import { getAllBlocksInComplexBlock, getChildContainers } from "../container/navigation.ts";
import { getKeptField } from "../keptFields.ts";
import { getMenuInsertIndex } from "../TextBlock.ts";
import { getCode, splitLines, toLanguage } from "./codeElement.ts";
import { createCodeToolbar, getLastLanguage, setLastLanguage, showCodeFields } from "./codeToolbar.ts";
import { ensureHighlight, removeHighlight, updateHighlight } from "./highlighting.ts";

/** Never into a table's cell: from there it goes behind the table. */
function insertCodeByMenu(editor: Editor): void {
  const target = getCurrentCommandBlock();
  // The command's block can be gone by the time the menu item is clicked, and then there is no
  // place left to insert at.
  if (isBlockRemoved(target)) return;
  const index = getMenuInsertIndex(getParentComplexBlock(target) ?? target);
  editor.insertCode(index, "", getLanguageNameByInput(getLastLanguage()));
}

/**
 * A tool bar and one child container with a block for each line, so that edits of different lines never meet. Language
 * and wrapping are kept as stored: a language that the table does not know survives.
 */
export const codeBlock: BlockClass = {
  ...complexHooks,

  getBlockMenuItems: () => [
    {
      id: "",
      text: t("blocks.code"),
      icon: Icons.codeIcon,
      order: BLOCK_MENU_ORDER.code,
      supportMarkdown: true,
      onClick: insertCodeByMenu,
    },
  ],

  createBlockTemplateData(editor, { code, language, disableWrap }) {
    // Splitting gives at least one entry, so even missing or empty code makes a block with one
    // empty line. "a\r\nb" becomes two lines, and is stored below as "a\nb".
    const texts = splitLines(typeof code === "string" ? code : "");
    const lines = texts.map((insert) => ({
      id: genId(),
      type: BLOCK_TYPE.CODE_LINE,
      text: insert ? [{ insert }] : [],
    }));
    return {
      children: [editor.createEmptyChildContainerData(lines, genId())],
      language: toLanguage(language) || getLastLanguage() || undefined,
      code: texts.join("\n"),
      disableWrap,
    };
  },

  createBlockContent(editor, _id, data, block) {
    assert(data.children?.length === 1 && data.children[0], "a code block has one child container");
    const content = document.createElement("div");
    content.role = "group";
    content.ariaLabel = t("blocks.code");
    content.append(createCodeToolbar(editor, block));
    loadChildContainer(editor, content, data.children[0]);
    showCodeFields(content, data);
    // Here, because a block is loaded, inserted and rebuilt through it.
    updateHighlight(editor, block);
    return content;
  },

  // The code is read from the lines as they are now, and being spread last it replaces any `code`
  // the general hook returns.
  saveData: (block) => ({ ...complexHooks.saveData(block), code: getCode(block) }),

  updateBlockData(block, data) {
    showCodeFields(getBlockContent(block), data);
    // The fields are shown before this test, so a change of wrapping alone still takes effect, but
    // neither colours the lines again nor changes the remembered language.
    if (data.language === getKeptField(block, "language")) return;
    setLastLanguage(toLanguage(data.language));
    updateHighlight(getEditor(block), block);
  },

  getCaretPos: (_block, node, offset) => (isContainer(node) && offset > 0 ? 1 : 0),

  // Takes the two positions that getCaretPos gives. The same number picks the line and the place
  // in it: offset 0 gives the first line at 0, offset 1 gives -1, the last line at its end.
  // Without lines the general hook answers.
  createRange(block, offset) {
    const end = offset === 0 ? 0 : -1;
    const line = getAllBlocksInComplexBlock(block).at(end);
    return line ? createRange(line, end) : complexHooks.createRange(block, offset);
  },

  getSubContainerInComplexBlock: () => null,
  accept: (_block, type) => type === BLOCK_TYPE.CODE_LINE,
  getAbstract: () => `[${t("code.abstract")}]`,
  handleChildBlockChanged: (block) => updateHighlight(getEditor(block), block),

  notify(block, command) {
    if (command === "highlight") ensureHighlight(getEditor(block), block);
    if (command === "removeHighlight") removeHighlight(getEditor(block), block);
  },

  fixEmptyContainer(block, options) {
    const editor = getEditor(block);
    // Emptiness is not tested here: each call puts a new line at index 0 of the child container.
    for (const container of getChildContainers(block)) {
      editor.insertBlock(container, 0, BLOCK_TYPE.CODE_LINE, createBlockData(editor, BLOCK_TYPE.CODE_LINE), options);
    }
    return true;
  },
};
