// The public namespace `containerUtils`. Code of the editor imports from the files themselves.
export { isEqualCaretPos } from "../interface/CaretPos.ts";
export { isBlockExclusive, setBlockExclusive } from "./blockElement.ts";
export * from "./container/autoScroll.ts";
export * from "./container/caretPos.ts";
export * from "./container/commandStatus.ts";
export * from "./container/Container.ts";
export * from "./container/containerCommands.ts";
export * from "./container/deepNavigation.ts";
export { fixSelection } from "./container/fixSelection.ts";
export * from "./container/navigation.ts";
export * from "./container/pageEdits.ts";
export { createBlock } from "./createBlock.ts";
export { Keydown as handleContainerKeydown } from "./keyboard/Keydown.ts";
export { processQuickInput } from "./quick-input/QuickInput.ts";
export { updateBlockToolsFixedButton } from "./container/fixedButtons.ts";
