// What the package publishes as the namespace `boxUtils`.
export {
  getBoxClassByElem,
  getToolbarOptions,
  handleBoxClicked,
  handleBoxInserted,
  insertBoxToBlock,
} from "./boxActions.ts";
export { boxDataToRichTextOp, createBoxData, isBoxData, richTextOpToBoxData } from "./boxData.ts";
export { getBoxId, getBoxType, getParentBox, isBox, isBoxInput, isInBox } from "./boxElement.ts";
export {
  getAllBoxPrefix,
  getBoxByPrefix,
  getBoxClassByTextSuffix,
  getBoxClassByType,
  getBoxTypeByClass,
  registerBoxType,
  removeBoxPrefix,
} from "./boxRegistry.ts";
export { boxToRichTextOp, createBox, createVirtualNode, createVirtualNodeFromBoxElement } from "./boxRendering.ts";
