import { getEditor } from "../../editor/registry.ts";
import type { CommandParams } from "../../interface/commands.ts";
import { saveData } from "../blockData.ts";
import { replaceTextBlock, withoutList } from "../replaceBlockTypeByCommand.ts";
import { getLevel, getStart } from "./listElement.ts";
import { listTree } from "./pageLists.ts";

export function canRestartList(block: HTMLElement): boolean {
  return getStart(block) > 1;
}

/** The item as a paragraph at the same depth. */
function removeList(block: HTMLElement): HTMLElement {
  return replaceTextBlock(block, { ...withoutList(saveData(block)), padding: getLevel(block) - 1 || undefined });
}

/** Runs a command that begins with "list/" as one undo step. False when it does not apply to the item. */
export function executeListCommand(
  block: HTMLElement,
  command: string,
  { start }: CommandParams = {},
): HTMLElement | boolean {
  const runIf = (allowed: boolean, work: () => void) => {
    if (allowed) getEditor(block).inUndoGroup(work);
    return allowed;
  };
  switch (command) {
    case "list/indent":
      return runIf(listTree.canIndent(block), () => listTree.indent(block));
    case "list/outdent":
      return runIf(listTree.canOutdent(block), () => listTree.outdent(block));
    case "list/continueList":
      return runIf(listTree.canContinue(block), () => listTree.continueNumbering(block));
    case "list/restartList":
      return runIf(canRestartList(block), () => listTree.restartNumbering(block));
    case "list/changeListStart":
      return (
        typeof start === "number" &&
        runIf(Number.isFinite(start) && start >= 1, () => listTree.restartNumbering(block, Math.floor(start)))
      );
    case "list/remove":
      return removeList(block);
    default:
      return false;
  }
}
