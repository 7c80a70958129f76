// What all editors of a page share. Blocks find their editor here, so this file must not import one.
import { assert } from "../../../commons/index.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR, NODE_TYPE } from "../interface/enums.ts";
import { toError } from "../interface/errors.ts";
import type { Editor } from "./Editor.ts";
import type { SelectionState } from "./SelectionState.ts";

/** What the popup shown last acts on. It stays after the popup has hidden. */
export interface CommandTarget {
  target: HTMLElement;
  selectionState: SelectionState;
  srcPopover: { hide(force?: boolean): void };
}

type CommandTargetListener = (target: CommandTarget | null) => void;

const BLOCK_SELECTOR = `[${BLOCK_ATTR.NODE_TYPE}="${NODE_TYPE.BLOCK}"]`;

/** Every existing editor, by its host element. */
export const editors = new Map<Node, Editor>();
export const commandTargetCallbacks = new Set<CommandTargetListener>();
let commandTarget: CommandTarget | null = null;

export function setEditor(element: HTMLElement | null | undefined, editor: Editor): void {
  if (element) editors.set(element, editor);
}

export function removeEditor(editor: Editor): void {
  // A newer editor may have taken the host element over.
  if (editors.get(editor.editorElement) === editor) editors.delete(editor.editorElement);
}

/** The innermost editor that holds the node, or the one whose host element it is. */
export function findEditor(node: Node): Editor | null {
  const hosted = editors.get(node);
  if (hosted) return hosted;
  const element = node instanceof Element ? node : node.parentElement;
  const main = element?.closest(`.${EDITOR_CLASS.ROOT_CONTAINER}`)?.closest(`.${EDITOR_CLASS.EDITOR_MAIN}`);
  return (main?.parentElement && editors.get(main.parentElement)) ?? null;
}

/** As `findEditor`, for a node that has to be in an editor. */
export function getEditor(node: Node): Editor {
  const editor = findEditor(node);
  if (!editor) throw new Error("can not get parent editor");
  return editor;
}

export function getEditorById(id: string): Editor {
  const element = document.getElementById(id);
  assert(element, `no element with the id ${id}`);
  return getEditor(element);
}

/** As `getEditor`, but a comment's editor answers with the editor of its note. */
export function getRootEditor(node: Node): Editor {
  const editor = getEditor(node);
  return editor.parentEditor ?? editor;
}

export function registerCurrentCommandTarget(target: CommandTarget | null): void {
  commandTarget = target;
  for (const listener of commandTargetCallbacks) listener(target);
}

export function setCommandTargetCallback(listener: CommandTargetListener): void {
  commandTargetCallbacks.add(listener);
}

export function getCurrentCommandTarget(): CommandTarget | null {
  return commandTarget;
}

export function getCurrentCommandBlock(): HTMLElement {
  assert(commandTarget, "no command target");
  const block = commandTarget.target.closest<HTMLElement>(BLOCK_SELECTOR);
  assert(block, "the command target is in no block");
  return block;
}

export function getCurrentCommandEditor(): Editor {
  assert(commandTarget, "no command target");
  return getEditor(commandTarget.target);
}

export function getVisiblePopover(): CommandTarget["srcPopover"] | null {
  return commandTarget?.srcPopover ?? null;
}

export function hideCurrentPopover(): void {
  commandTarget?.srcPopover.hide(true);
}

export function selectCurrentCommandTargetBlock(): void {
  try {
    getCurrentCommandEditor().selectBlock(getCurrentCommandBlock(), 0);
  } catch (error) {
    console.error(`failed to selectCurrentCommandTargetBlock, ${toError(error).message}`);
  }
}
