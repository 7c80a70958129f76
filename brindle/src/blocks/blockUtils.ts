// The public namespace `blockUtils`. Code of the editor imports from the files themselves.
export { getCurrentCommandBlock } from "../editor/registry.ts";
export * from "./blockComments.ts";
export * from "./blockData.ts";
export * from "./blockElement.ts";
export * from "./blockEvents.ts";
export * from "./blockFields.ts";
export * from "./blockHooks.ts";
export * from "./blockKinds.ts";
export * from "./blockLock.ts";
export * from "./blockMarker.ts";
export * from "./blockRegistry.ts";
export * from "./blockText.ts";
export * from "./blockTools.ts";
export { createBlock } from "./createBlock.ts";
export { insertBlockByMenuCommand } from "./TextBlock.ts";
export * from "./updateBlock.ts";
