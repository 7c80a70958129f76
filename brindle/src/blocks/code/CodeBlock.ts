import { assert } from "../../../../commons/index.ts";
import { getEditor } from "../../editor/registry.ts";
import { BLOCK_TYPE } from "../../interface/enums.ts";
import { t } from "../../locale/i18n.ts";
import type { BlockClass } from "../BlockClass.ts";
import { createBlockData, getBlockPlainText } from "../blockData.ts";
import { complexHooks, loadChildContainer } from "../complexHooks.ts";
import { getAllBlocksInComplexBlock, getChildContainers } from "../container/navigation.ts";
import { textHooks } from "../TextBlock.ts";

/** One line of a code block. */
export const codeLineBlock: BlockClass = {
  ...textHooks,
  getBlockOptions: () => ({ textBlock: true, disableQuickInput: true }),
  createSplittedBlockData: () => ({ type: BLOCK_TYPE.CODE_LINE }),
};

/** Lines of plain code in one child container. Its language and wrapping are kept as stored. */
export const codeBlock: BlockClass = {
  ...complexHooks,
  createBlockContent(editor, _id, { children }) {
    assert(children?.length === 1 && children[0], "a code block has one child container");
    const content = document.createElement("div");
    loadChildContainer(editor, content, children[0]);
    return content;
  },
  saveData: (block) => ({
    ...complexHooks.saveData(block),
    code: getAllBlocksInComplexBlock(block).map(getBlockPlainText).join("\n"),
  }),
  updateBlockData: () => {},
  getSubContainerInComplexBlock: () => null,
  accept: (_block, type) => type === BLOCK_TYPE.CODE_LINE,
  getAbstract: () => `[${t("code.abstract")}]`,

  fixEmptyContainer(block, options) {
    const editor = getEditor(block);
    for (const container of getChildContainers(block)) {
      editor.insertBlock(container, 0, BLOCK_TYPE.CODE_LINE, createBlockData(editor, BLOCK_TYPE.CODE_LINE), options);
    }
    return true;
  },
};
