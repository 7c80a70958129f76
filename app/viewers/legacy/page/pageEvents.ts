// What the person does in the page.
import { commandKeyOf, isAndroid, refuseStrayPaste, reportActivity } from "../../../../base/index.ts";
import { post, postKey } from "./host.ts";
import type { NotePage } from "./NotePage.ts";
import { deleteSelectedRows, foldAt, handleOutlineInput, toggleDone } from "./outline.ts";
import { copyRows } from "./outlineClipboard.ts";
import { caretAt, exec, getCaretElement, getRange, goToEdge, isCaretAt, isExecuting } from "./pageDom.ts";
import { showPlace, turnPage } from "./pageView.ts";
import { getPictureFiles, insertTransfer } from "./pasting.ts";
import { getShownRoot } from "./readingView.ts";
import { SIGNATURE_CLASS, signTick } from "./signTick.ts";
import { runCommand } from "./styleCommands.ts";

/** The shortcuts that the style palette names. "mod" is Command on a Mac, else Ctrl. */
const SHORTCUTS = new Map([
  ...[1, 2, 3, 4, 5].map((level) => [`mod+${level}`, `heading${level}`] as const),
  ["mod+b", "bold"],
  ["mod+i", "italic"],
  ["mod+u", "underline"],
  ["mod+shift+l", "unorderedList"],
  ["mod+shift+u", "orderedList"],
  ["mod+alt+t", "checkedBox"],
  ["mod+alt+l", "alignLeft"],
  ["mod+alt+e", "alignCenter"],
  ["mod+alt+r", "alignRight"],
  ["tab", "indent"],
  ["shift+tab", "outdent"],
]);

/** In a table: to the next cell, or back. */
const CELL_STEPS = new Map([
  ["tab", 1],
  ["shift+tab", -1],
]);

const HISTORY_KEYS = new Map<string, "undo" | "redo">([
  ["mod+z", "undo"],
  ["mod+shift+z", "redo"],
  ["mod+y", "redo"],
]);

const isApple = /Mac|iPhone|iPad/.test(navigator.userAgent);
const MOD = isApple ? /^command/ : /^ctrl/;

/** Apple's systems scroll by these keys and leave the caret. */
const PAGE_KEY = isApple ? /^$/ : /^(shift\+)?page(up|down)$/;

function describeKey(event: KeyboardEvent): string {
  const { ctrlKey, metaKey, altKey, shiftKey } = event;
  const name = commandKeyOf(event).replace("Escape", "esc");
  return [ctrlKey && "ctrl", metaKey && "command", altKey && "alt", shiftKey && "shift", name.toLowerCase()]
    .filter(Boolean)
    .join("+");
}

function handleKey(page: NotePage, event: KeyboardEvent): void {
  // Safari reports the key that chose a suggestion only afterwards, with this code.
  const isInputMethods = event.isComposing || event.keyCode === 229;
  if (isInputMethods || event.getModifierState("AltGraph")) return;
  const described = describeKey(event);
  const shortcut = described.replace(MOD, "mod");
  const command = SHORTCUTS.get(shortcut);
  const cellStep = page.isOutline ? undefined : CELL_STEPS.get(shortcut);
  // The browser selects at once; by way of the view the next key could come first.
  if (shortcut === "mod+a") return;
  const direction = page.isOutline ? HISTORY_KEYS.get(shortcut) : undefined;
  if (direction) {
    event.preventDefault();
    page.takeBack(direction);
    return;
  }
  if (page.hotkeys.includes(described)) {
    const { key, code, ctrlKey, metaKey, altKey, shiftKey } = event;
    postKey("Hotkeys", { key: described, event: { key, code, ctrlKey, metaKey, altKey, shiftKey } });
  } else if (page.isReadOnly) return;
  else if (cellStep && goToCell(cellStep)) showPlace(getRange());
  else if (command) page.edit(() => runCommand(command));
  else if (shortcut === "mod+enter" && page.isOutline) page.edit(toggleDone);
  else if (PAGE_KEY.test(described))
    turnPage(described.endsWith("down") ? 1 : -1, event.shiftKey ? "extend" : "collapse");
  else if (described === "arrowup" && isCaretAt("start", document.body) && isInFirstLine()) postKey("setTitleFocus");
  else return;
  event.preventDefault();
}

/**
 * Puts the caret behind what the next cell holds, so that no letter replaces it. False where Tab indents: for selected
 * words, in a list, outside of a table, and in one that only frames its text.
 */
function goToCell(step: number): boolean {
  const cell = getCaretElement()?.closest("td, th, li");
  if (!getSelection()?.isCollapsed || !(cell instanceof HTMLTableCellElement)) return false;
  const rows = [...(cell.closest("table")?.rows ?? [])];
  const cells = rows.flatMap((row) => [...row.cells]).filter((each) => each.getClientRects().length > 0);
  const next = cells[cells.indexOf(cell) + step];
  if (next) goToEdge("forward", next);
  return cells.length > 1;
}

function isInFirstLine(): boolean {
  const element = getCaretElement();
  return element === document.body || Boolean(element && document.body.firstElementChild?.contains(element));
}

function keepTick(input: HTMLInputElement): void {
  input.toggleAttribute("checked", input.checked);
  if (input.type === "checkbox") signTick(input);
}

function handleClick(page: NotePage, event: MouseEvent): void {
  const { target, metaKey, ctrlKey } = event;
  if (target instanceof HTMLInputElement) {
    if (page.isReadOnly) return event.preventDefault();
    // The browser reports the input next. Unlike an edit, it doesn't lead to the caret, which may be far away.
    page.beginInput();
    return keepTick(target);
  }
  const link = target instanceof Element ? target.closest("a, area") : null;
  if (!link) return page.choosePlace(event);
  // The frame never leaves the note.
  event.preventDefault();
  const href = link.getAttribute("href") ?? "";
  if (href.startsWith("#"))
    getShownRoot()
      .querySelector(`[id="${CSS.escape(href.slice(1))}"], [name="${CSS.escape(href.slice(1))}"]`)
      ?.scrollIntoView();
  else if (getSelection()?.isCollapsed !== false) post("NoteOpenUrl", { href, metaKey, ctrlKey });
}

function handleMouseDown(page: NotePage, event: MouseEvent): void {
  if (event.button !== 0) return;
  if (page.isOutline && foldAt(event)) {
    event.preventDefault();
    if (!page.isReadOnly) page.markModified();
  } else if (event.target === document.documentElement && !page.isReadOnly) {
    // The room below the text.
    event.preventDefault();
    page.focus();
    goToEdge("forward");
  }
}

function handleDoubleClick(page: NotePage, event: MouseEvent): void {
  if (event.target instanceof HTMLImageElement && !event.target.classList.contains(SIGNATURE_CLASS)) {
    const pictures = [...getShownRoot().querySelectorAll<HTMLImageElement>(`img:not(.${SIGNATURE_CLASS})`)];
    post("DbClickImage", { images: pictures.map(({ src }) => src), index: pictures.indexOf(event.target) });
  } else if (page.isReadOnly) {
    if (page.autoEditByDblclick) page.wantedCaret = caretAt(event);
    post("DblclickEditor");
  }
}

function handleDrop(page: NotePage, event: DragEvent): void {
  // The frame would go to a file that is dropped on it.
  if (event.dataTransfer?.files.length === 0) return;
  event.preventDefault();
  const files = getPictureFiles(event.dataTransfer);
  if (page.isReadOnly || files.length === 0) return;
  page.wantedCaret = caretAt(event);
  post("NoteUploadImages", files);
}

function handleContextMenu(event: MouseEvent): void {
  event.preventDefault();
  const { clientX, clientY, target } = event;
  const img = target instanceof HTMLImageElement ? { src: target.src } : undefined;
  post("ContextMenuEditor", { clientX, clientY, isCanCopy: getSelection()?.isCollapsed === false, img });
}

export function listenToPerson(page: NotePage): void {
  exec("defaultParagraphSeparator", "div");
  // The window hears nothing of what is done in its frame.
  reportActivity();
  refuseStrayPaste();
  // Who gives the focus back, as a closing dialog does, gives it to the frame alone, where no text would hear a key.
  addEventListener("focus", () => page.isReadOnly || document.body.matches(":focus") || page.focus());
  addEventListener("keydown", (event) => handleKey(page, event));
  // Android composes every word, and leaves it open while the caret rests there.
  if (!isAndroid()) addEventListener("compositionstart", () => page.beginWord());
  // The end isn't reported of a word whose line has gone, or that an undo has dropped.
  for (const type of ["compositionend", "blur"]) addEventListener(type, () => page.endWord());
  addEventListener("keydown", (event) => event.isComposing || page.endWord());
  addEventListener("click", (event) => handleClick(page, event));
  addEventListener("mousedown", (event) => handleMouseDown(page, event));
  addEventListener("dblclick", (event) => handleDoubleClick(page, event));
  addEventListener("contextmenu", handleContextMenu);
  addEventListener("dragover", (event) => event.dataTransfer?.types.includes("Files") && event.preventDefault());
  addEventListener("drop", (event) => handleDrop(page, event));
  document.addEventListener("selectionchange", () => page.isReadOnly || page.reportStatus());
  const handleCopy = (event: ClipboardEvent) => {
    if (!page.isOutline || !event.clipboardData || !copyRows(event.clipboardData)) return;
    event.preventDefault();
    if (event.type === "cut") page.edit(deleteSelectedRows);
  };
  document.addEventListener("copy", handleCopy);
  document.addEventListener("cut", handleCopy);
  document.addEventListener("paste", (event) => {
    const { clipboardData } = event;
    event.preventDefault();
    if (clipboardData) page.edit(() => insertTransfer(clipboardData));
  });
  addEventListener("beforeinput", (event) => {
    if (page.isReadOnly) return event.preventDefault();
    if (!page.isOutline || isExecuting) return;
    const { inputType } = event;
    if (inputType === "historyUndo" || inputType === "historyRedo") {
      event.preventDefault();
      return page.takeBack(inputType === "historyUndo" ? "undo" : "redo");
    }
    page.beginInput(event);
    if (!handleOutlineInput(inputType)) return;
    event.preventDefault();
    page.endInput(inputType);
  });
  addEventListener("input", (event) => {
    if (page.isReadOnly) return;
    page.endInput(event instanceof InputEvent ? event.inputType : "");
  });
}
