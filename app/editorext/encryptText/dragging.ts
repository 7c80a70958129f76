// What the pointer can do to an encrypted-text block: change its height, and move it.
import { clamp } from "es-toolkit";
import type { Editor } from "../../../brindle/index.ts";
import { add, keepFocusOnPress } from "./elements.ts";
import { ENCRYPT_TEXT_MAX_HEIGHT, ENCRYPT_TEXT_MIN_HEIGHT } from "./EncryptTextData.ts";

const MIN_DISTANCE_THRESHOLD = 3;

/** Follows the press until its release. `onMove` begins once the pointer has really moved, and ends it by true. */
function trackDrag(press: MouseEvent, onMove: (event: MouseEvent) => unknown, onEnd?: () => void): void {
  const listening = new AbortController();
  let hasStarted = false;
  const move = (event: MouseEvent) => {
    hasStarted ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) >= MIN_DISTANCE_THRESHOLD;
    if (hasStarted && onMove(event) === true) listening.abort();
  };
  const release = (event: MouseEvent) => {
    if (event.button !== 0) return;
    listening.abort();
    if (hasStarted) onEnd?.();
  };
  document.addEventListener("mousemove", move, { signal: listening.signal });
  document.addEventListener("mouseup", release, { signal: listening.signal });
}

export function createResizeSplitter(parent: HTMLElement, onResize: (height: number, isEnd: boolean) => void): void {
  const splitter = add(parent, "div", "encrypt-text-resize-splitter");
  add(splitter, "div", "encrypt-text-resize-splitter-indicator");
  keepFocusOnPress(splitter);
  splitter.addEventListener("click", (event) => event.stopPropagation());
  splitter.addEventListener("mousedown", (press) => {
    const startHeight = parent.offsetHeight;
    let height = startHeight;
    const follow = ({ clientY }: MouseEvent) => {
      height = clamp(
        Math.round(startHeight + clientY - press.clientY),
        ENCRYPT_TEXT_MIN_HEIGHT,
        ENCRYPT_TEXT_MAX_HEIGHT,
      );
      window.Brindle.EditorImpl.setCursor("row-resize");
      onResize(height, false);
    };
    trackDrag(press, follow, () => {
      window.Brindle.EditorImpl.setCursor(null);
      onResize(height, true);
    });
  });
}

function moveAfter(editor: Editor, block: HTMLElement, target: HTMLElement): void {
  const container = editor.getBlockContainer(target);
  const index = editor.getBlockIndex(target) + 1;
  if (!editor.isBlockWritable(block) || !editor.canInsertBlockAt(container, index)) return;
  const data = { ...editor.getBlockData(block), id: window.Brindle.genId() };
  editor.inUndoGroup(() => {
    editor.insertBlock(container, index, data.type, data, { localAction: true, focusToBlock: true });
    editor.deleteBlock(block, { localAction: true });
  });
}

function startMove(editor: Editor, block: HTMLElement, handle: HTMLElement, start: MouseEvent): true {
  const { ImageDragTool, getLastDragOverBlock, blockUtils } = window.Brindle;
  const card = handle.cloneNode(true) as HTMLElement;
  card.classList.add("embed-encrypt-text-card-fixed");
  Object.assign(card.style, { width: `${handle.offsetWidth}px`, height: `${handle.offsetHeight}px` });
  let target: HTMLElement | null = null;
  const follow = (event: MouseEvent) => {
    target = getLastDragOverBlock(event, { filter: (candidate) => (editor.isInEditor(candidate) ? undefined : false) });
  };
  const drop = () => {
    handle.classList.remove("on-dragging");
    editor.later(() => editor.setDragging(false));
    if (!target?.isConnected) return;
    blockUtils.getBlockPositionMarkingLine(target).remove();
    if (target !== block && block.isConnected) moveAfter(editor, block, target);
  };
  handle.classList.add("on-dragging");
  editor.setDragging(true);
  ImageDragTool.createElementDragTool(start, card, editor.rootContainer(), follow, drop);
  return true;
}

/** Makes the element a handle by which its block is moved. */
export function processDrag(editor: Editor, handle: HTMLElement): void {
  handle.addEventListener("mousedown", (press) => {
    const block = window.Brindle.containerUtils.getParentBlock(handle);
    const isOnControl = press.target instanceof Element && press.target.closest("input, button");
    if (!block || press.button !== 0 || isOnControl || !editor.isBlockWritable(block) || editor.isBlockLocked(block))
      return;
    press.preventDefault();
    trackDrag(press, (event) => startMove(editor, block, handle, event));
  });
}
