import type { Editor } from "../../editor/Editor.ts";
import type { CommandParams } from "../../interface/commands.ts";
import { executeBlockCommand } from "../BlockCommands.ts";
import { isCodeBlock, isCodeLineBlock, isList, isTextTypeBlock } from "../blockKinds.ts";
import { selectBlocks } from "../selection/selectBlocks.ts";
import { isListConversion, isListOfKind, LIST_KINDS } from "./listElement.ts";
import { fixBrotherListStart, keepingListsNumbered } from "./pageLists.ts";

/** Makes list items of one kind of the text blocks, selects them and returns them. */
export function convertBlockToList(
  editor: Editor,
  blocks: readonly HTMLElement[],
  command: string,
  params: CommandParams = {},
): HTMLElement[] {
  if (!isListConversion(command) || blocks.some((block) => isCodeBlock(block) || isCodeLineBlock(block))) return [];
  const texts = blocks.filter(isTextTypeBlock);
  if (texts.every((block) => isListOfKind(block, LIST_KINDS[command]))) return [];

  const convert = (block: HTMLElement) => {
    const result = executeBlockCommand(block, null, command, { ...params, on: true });
    return result instanceof HTMLElement ? result : block;
  };
  const items = keepingListsNumbered(() => texts.map(convert)).filter(isList);
  const [first, last] = [items[0], items.at(-1)];
  if (!first || !last) return [];
  if (command === "toOrderedList") fixBrotherListStart(editor, first, { resetStart: true });
  selectBlocks(first, 0, last, 0);
  return items;
}
