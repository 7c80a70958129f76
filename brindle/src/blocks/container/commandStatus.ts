// What toolbars, menus and the host read about the commands: "enabled", "disabled", or a format's current value.
import type { Editor } from "../../editor/Editor.ts";
import { BlockCommands, type CommandStatus, TextCommands } from "../../interface/commands.ts";
import { getBlockType } from "../blockElement.ts";
import { getBlockAlign, getBlockHeadingSafe, getBlockPadding, isBlockQuoted } from "../blockFields.ts";
import { getBlockCommandStatus, getTextCommandStatus } from "../blockHooks.ts";
import { isList, isTextTypeBlock } from "../blockKinds.ts";
import { getCheckStatus, getLevel, isCheckbox, isOrdered } from "../list/listElement.ts";
import { hasBlocks, type SelectionDetail } from "../selection/SelectionDetail.ts";

function state(enabled: boolean): string {
  return enabled ? "enabled" : "disabled";
}

export function getTextStatus(editor: Editor, block: HTMLElement, start: number, end: number): CommandStatus {
  if (!isTextTypeBlock(block)) {
    return {
      ...Object.fromEntries(TextCommands.map((id) => [id, "disabled"])),
      textStyle: "disabled",
      selectAll: "enabled",
    };
  }
  const isRange = start !== end;
  const formats = getTextCommandStatus(block, start, { selectNext: isRange });
  const commented = Object.keys(formats).some((key) => key === "commentId" || key.startsWith("comment-"));
  return {
    textStyle: "enabled",
    ...(!isRange && { "inline-math": "enabled", math: "enabled" }),
    comment: state(isRange && !commented),
    ...(formats.link ? { unlink: "enabled" } : { link: state(isRange) }),
    undo: state(editor.undoState.canUndo()),
    redo: state(editor.undoState.canRedo()),
    selectAll: "enabled",
    ...formats,
  };
}

export function getBlockStatus(block: HTMLElement): CommandStatus {
  const commands = isTextTypeBlock(block) ? BlockCommands : [];
  const heading = getBlockHeadingSafe(block);
  return {
    ...Object.fromEntries(commands.map((id) => [id, state(!id.includes("/"))])),
    type: getBlockType(block),
    ...(heading && { heading }),
    ...(isBlockQuoted(block) && { quoted: true }),
    align: getBlockAlign(block) ?? "left",
    padding: getBlockPadding(block) ?? 1,
    ...(isList(block) && {
      ordered: isOrdered(block),
      level: getLevel(block),
      ...(isCheckbox(block) && { checkbox: getCheckStatus(block) }),
    }),
    ...getBlockCommandStatus(block),
  };
}

/** The start of the selection speaks for all of it, as it does when a format is toggled. */
export function getDetailCommandStatus(editor: Editor, detail: SelectionDetail): CommandStatus {
  if (!hasBlocks(detail)) return {};
  const { startBlock, endBlock, startOffset, endOffset } = detail;
  const status = {
    ...getBlockStatus(startBlock),
    ...getTextStatus(editor, startBlock, startOffset, startBlock === endBlock ? endOffset : -1),
  };
  if (startBlock !== endBlock && status.link === "enabled") status.link = "disabled";
  return status;
}

/** Reports the status of the selection to the host and to a visible text toolbar. */
export function updateCommandStatus(editor: Editor, detail: SelectionDetail): void {
  if (editor.isComposing()) return;
  if (!hasBlocks(detail)) return editor.callbacks.onCommandStatusChanged?.(editor, {});
  const status = { ...getDetailCommandStatus(editor, detail), ...editor.getWaitingCommand() };
  editor.callbacks.onCommandStatusChanged?.(editor, status);
  if (editor.textToolbar.isVisible()) editor.textToolbar.updateStatus(editor, status);
}
