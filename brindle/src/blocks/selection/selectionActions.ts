// What the package publishes as the namespace `selectionActions`.
export { deleteBlockText, insertBlockRichText, insertBlockText, mergeBlock } from "./blockTextEdits.ts";
export { clearContainer, clearSelection, clearSelectionCore } from "./clearSelection.ts";
export { remoteDeleteBlocks } from "./remoteDeleteBlocks.ts";
