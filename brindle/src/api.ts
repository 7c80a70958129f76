// The members of the global `Brindle`, and nothing else.
import * as commons from "../../commons/index.ts";
import * as keyKinds from "./blocks/keyboard/keyboardTypes.ts";
import * as shortcutTexts from "./blocks/keyboard/shortcutToDisplayText.ts";

export { createEditor, createEditorPromise } from "./editor/createEditor.ts";
export { doc2docx, ToDocX } from "./editor/docx.ts";
export { drawSource } from "./editor/drawSource.ts";
export { Editor as EditorImpl } from "./editor/Editor.ts";
export {
  getCurrentCommandBlock,
  getCurrentCommandTarget,
  getEditor,
  hideCurrentPopover,
  registerCurrentCommandTarget,
  setCommandTargetCallback,
  setEditor,
} from "./editor/registry.ts";

export {
  assert,
  changeResourceIdToUrl,
  createEmptyDocWithTitle,
  doc2markdown,
  docData2Text,
  escapeMarkdownText,
  genId,
  getAllResources,
  getListNumber,
  html2Doc,
  markdown2Doc,
  tableBlockDataToMarkdown,
  text2doc,
} from "../../commons/index.ts";
export { blockData2DocBlock, blockDataToDocBlock, docData2BlockData } from "./text/BlockData.ts";
export { RichTextDocument } from "./text/RichTextDocument.ts";
export { RichTextOperations } from "./text/RichTextOperations.ts";

export * as blockUtils from "./blocks/blockUtils.ts";
export * as boxUtils from "./blocks/box/boxUtils.ts";
export { getPrefixInfo } from "./blocks/box/prefixInfo.ts";
export * as containerUtils from "./blocks/containerUtils.ts";
export * as embedBlockUtils from "./blocks/embedBlockUtils.ts";
export * as embedUtils from "./blocks/embedUtils.ts";
export * as listBlockUtils from "./blocks/listBlockUtils.ts";
export * as selectionActions from "./blocks/selection/selectionActions.ts";
export * as selectionUtils from "./blocks/selection/selectionUtils.ts";
export * as domUtils from "./utils/dom.ts";

/**
 * Merges the exports of two modules into one plain object. Where both export the same name, the
 * shortcut texts win because they are spread last. New runtime exports of either module appear
 * here by themselves, while types leave no trace. The values are copied once, when this module is
 * evaluated, unlike the namespace exports above, which stay live.
 */
export const keyboardTypes = { ...keyKinds, ...shortcutTexts };
/**
 * The group shares its name with one of its members, so the function is reached as
 * `Brindle.parseDoc.parseDoc`. Reading everything through the `commons` namespace keeps that
 * function from clashing with this constant. The members are listed by hand: a new helper in
 * commons does not show up here until it is added, and removing an entry takes it from callers of
 * the global object.
 */
export const parseDoc = {
  CellGrid: commons.CellGrid,
  CellRow: commons.CellRow,
  enumAllBlocks: commons.enumAllBlocks,
  parseAllText: commons.parseAllText,
  parseBlocks: commons.parseBlocks,
  parseComplexBlock: commons.parseComplexBlock,
  parseDoc: commons.parseDoc,
  parseTable: commons.parseTable,
};
/**
 * Two of these, docData2Text and text2doc, are also exported directly above, so the same function
 * can be reached by two paths, as `Brindle.text2doc` and as `Brindle.doc2Text.text2doc`. Callers
 * may use either, so a rename has to cover both. The other members can be reached only through
 * this group.
 */
export const doc2Text = {
  blocks2Text: commons.blocks2Text,
  docData2Text: commons.docData2Text,
  docData2TextWithoutTitle: commons.docData2TextWithoutTitle,
  getDocTitle: commons.getDocTitle,
  text2doc: commons.text2doc,
};

export { onTextSetAside } from "./ot/offline/setAside.ts";
export {
  dropSetAsideDoc,
  getOfflineDocData,
  getSetAsideDocs,
  giveUpOfflineDoc,
  newOfflineDoc,
  releaseSetAsideDoc,
  type SetAsideDoc,
  syncOfflineDoc,
} from "./ot/offlineDocs.ts";
export { BASE_URL_HEADER_KEY, request, TOKEN_HEADER_KEY } from "./ot/service/request.ts";
export { getFileUrlByHash, uploadDocThumbnail, uploadFile, uploadResource } from "./ot/service/uploads.ts";

export { getLastDragOverBlock } from "./darg/dropTargets.ts";
export { ImageDragTool } from "./darg/ImageDragTool.ts";

export {
  CHOOSE_TEMPLATE_IMAGE_SRC,
  CREATE_TEMPLATE_IMAGE_SRC,
  TEMPLATE_PLACEHOLDER,
} from "./editor/templates/templateCards.ts";

export { ResizeTool } from "./plugins/embeds/ResizeTool.ts";

export { PopoverDialog } from "./ui/dialog/PopoverDialog.ts";
export { MenuItem } from "./ui/item/MenuItem.ts";
export { tippy } from "./ui/positioning.ts";

export { i18n, mergeLangs, setLang, t } from "./locale/i18n.ts";
export { Icons } from "./utils/icons.ts";

export { FILL_CHAR, FILL_CHAR_REG, SPACE_CHAR, SPACE_CHAR_REG } from "./constant/characters.ts";
export { MARKER_HEIGHT_EXPAND, MARKER_TOOLBAR_HEIGHT, MARKER_WIDTH_EXPAND } from "./constant/marker.ts";
export { ITEM_SEP } from "./interface/CommandItem.ts";
export { BlockCommands, TextCommands } from "./interface/commands.ts";
export { EDITOR_CLASS } from "./interface/EDITOR_CLASS.ts";
export * from "./interface/enums.ts";
export { AccessDeniedError, InvalidParamError, NotSupportError } from "./interface/errors.ts";
export {
  AgentSelector,
  AutoSuggest,
  BlockMenuButton,
  CommentsContainer,
  ContextMenu,
  Dialog,
  EditableToolbar,
  FloatMenu,
  Hidable,
  Menu,
  Popover,
  TextToolbar,
  Toolbar,
  Tooltip,
} from "./interface/widgets.ts";
