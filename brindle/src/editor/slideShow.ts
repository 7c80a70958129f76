// The note as slides, cut at its headings. The show works on copies, in an element of its own over the whole window.
import { assert } from "../../../commons/index.ts";
import { showAllColors } from "../blocks/code/highlighting.ts";
import { getAllBlocks } from "../blocks/container/navigation.ts";
import { cancelEvent } from "../blocks/keyboard/cancelEvent.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR } from "../interface/enums.ts";
import { cloneAsShown } from "../utils/cloneAsShown.ts";
import { createElement, loadCssPromise, loadJsPromise } from "../utils/dom.ts";
import { getSlideShowSources } from "../utils/packagedScripts.ts";
import type { Editor } from "./Editor.ts";

const ROOT_ID = "editor-reveal-root";
/** Of a block's classes, those of its kind and format, not of its state. */
const LOOK_CLASS = /-(block|embed|loaded)$|^(block-align|editor-block-padding|style)-/;

interface Deck {
  initialize(): Promise<unknown>;
  destroy(): void;
}

type DeckClass = new (root: HTMLElement, settings: object) => Deck;

let endRunningShow: (() => void) | undefined;

/** The copy keeps the classes that give it its look, and nothing by which an editor would know it. */
function copyForSlide(block: HTMLElement): HTMLElement {
  const copy = cloneAsShown(block);
  const editingParts = `.${EDITOR_CLASS.BLOCK_TOOLS}, .table-col-group, .editor-code-config, .fake-caret`;
  for (const part of copy.querySelectorAll(editingParts)) part.remove();
  for (const element of [copy, ...copy.querySelectorAll(":not(svg *)")]) {
    for (const name of [BLOCK_ATTR.NODE_TYPE, "id", "contenteditable", "data-src"]) element.removeAttribute(name);
    if (!element.classList.contains(EDITOR_CLASS.BLOCK)) continue;
    element.removeAttribute("style");
    element.className = [...element.classList].filter((name) => LOOK_CLASS.test(name)).join(" ");
  }
  return copy;
}

/** Cuts before each of the highest headings that follow the first block. */
function cutAtHeadings(copies: HTMLElement[]): HTMLElement[][] {
  const levels = copies.map((copy, index) => (index > 0 && /^h\d$/.test(copy.localName) ? copy.localName : ""));
  const [highest] = levels.filter(Boolean).toSorted();
  const parts: HTMLElement[][] = [];
  copies.forEach((copy, index) => {
    if (index === 0 || levels[index] === highest) parts.push([]);
    parts.at(-1)?.push(copy);
  });
  return parts;
}

function createSlides(editor: Editor): HTMLElement {
  const slides = createElement("div", ["slides"]);
  const release = showAllColors(editor);
  const blocks = getAllBlocks(editor.rootContainer()).map(copyForSlide);
  release();
  for (const slide of cutAtHeadings(blocks)) {
    const section = createElement("section", null, slides);
    for (const copies of cutAtHeadings(slide)) createElement("section", null, section).append(...copies);
  }
  return slides;
}

/** Escape ends the show. Fails when the library does not load. */
export async function play(editor: Editor): Promise<void> {
  const { scripts, sheets } = getSlideShowSources(editor.options.cdn);
  await Promise.all([
    ...scripts.map(({ url, integrity }, index) => loadJsPromise(url, `editor-reveal-js-${index}`, integrity)),
    ...sheets.map((url, index) => loadCssPromise(url, `editor-reveal-css-${index}`)),
  ]);
  const Library = (window as { Reveal?: DeckClass }).Reveal;
  assert(Library, "the slide show's library did not start");
  if (!editor.isValid()) return;
  endRunningShow?.();

  const selection = editor.hasFocus() ? editor.saveSelectionState() : null;
  const root = Object.assign(createElement("div", ["reveal", "deck1", EDITOR_CLASS.DARK_MODE], document.body), {
    id: ROOT_ID,
    tabIndex: -1,
  });
  root.style.setProperty("--note-bg-color", getComputedStyle(editor.rootElement).getPropertyValue("--editor-bg-color"));
  root.append(createSlides(editor));
  // It leaves the page's address and size alone, and takes no orders from other windows.
  const deck = new Library(root, { embedded: true, hash: false, respondToHashChanges: false, postMessage: false });
  await deck.initialize();
  const end = (endRunningShow = () => {
    endRunningShow = undefined;
    deck.destroy();
    root.remove();
    if (selection && editor.isValid()) editor.restoreSelectionState(selection);
  });
  root.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    cancelEvent(event);
    end();
  });
  root.focus();
}
