/** How formulas get into a note, and how they are changed. */
import type { Disposer } from "../../../../../base/index.ts";
import type { TextOp } from "../../../../../commons/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { amendBlocks } from "../../../editor/uploads/amendBlocks.ts";
import { BOX_TYPE } from "../../../interface/enums.ts";
import { i18n } from "../../../locale/i18n.ts";
import { createElement } from "../../../utils/dom.ts";
import { getBlockPlainText } from "../../blockData.ts";
import { canChangeBox, insertBoxToBlock, locateBox, replaceTextByBox } from "../boxActions.ts";
import { mathjax2Svg, svgToUrl } from "./typesetting.ts";

const TYPING_PAUSE_MS = 500;

export function createMathBoxTemplateData(src: string, tex: string): { src: string; tex: string } {
  return { src, tex };
}

/** Builds the TeX field in the container. What is typed there reaches the box at each pause, and when the field is left. */
export function editMathjax(editor: Editor, container: HTMLElement, boxId: string, tex: string): void {
  const field = createElement("textarea", ["mathjax-editor"], createElement("div", ["mathjax-container"], container));
  Object.assign(field, { value: tex, spellcheck: false, ariaLabel: i18n.math.mathMenuName });

  let stored = tex;
  const store = () => {
    const typed = field.value;
    if (typed === stored || !editor.isValid() || !canChangeBox(editor, boxId)) return;
    stored = typed;
    editor.updateBoxData(boxId, { ...createMathBoxTemplateData("", typed), invalid: undefined });
    void addPicture(editor, boxId, typed);
  };
  let cancelPause: Disposer | null = null;
  const endPause = () => {
    cancelPause?.();
    cancelPause = null;
  };
  field.addEventListener("input", () => {
    endPause();
    cancelPause = editor.later(async () => {
      const typed = field.value;
      // Drawn first, so that the new drawing takes the place of the last one at once.
      await mathjax2Svg(editor, typed).catch(() => {});
      if (typed === field.value) store();
    }, TYPING_PAUSE_MS);
  });
  // The page may end without a blur. At its "pagehide" the note leaves what was written until then.
  field.addEventListener("focus", () => addEventListener("beforeunload", store));
  // The note may be closed next, so this waits neither for the drawing nor for the network.
  field.addEventListener("blur", () => {
    removeEventListener("beforeunload", store);
    endPause();
    store();
    // The window may have lost the focus, and not the field.
    if (!tex && !field.value.trim() && document.activeElement !== field)
      editor.later(() => removeEmptyFormula(editor, boxId));
  });
  // Before the next key. It isn't on the page yet.
  queueMicrotask(() => field.focus({ preventScroll: true }));
}

/** A formula that was begun and left without a sign goes again, with the space that was put behind it. */
function removeEmptyFormula(editor: Editor, boxId: string): void {
  const place = canChangeBox(editor, boxId) ? locateBox(editor, boxId) : null;
  if (!place || editor.getBoxData(boxId).tex) return;
  const text = getBlockPlainText(place.block);
  const [before, behind] = [text.slice(0, place.offset), text[place.offset + 1]];
  const end = place.offset + (behind === " " && /(^|\s)$/.test(before) ? 2 : 1);
  editor.inUndoGroup(() => editor.deleteBlockText(place.block, place.offset, end));
}

/** Turns the text from start to end, with its "$" at both ends, into a formula. Its picture comes later, and is no step. */
export function convertInlineMath(editor: Editor, block: HTMLElement, start: number, end: number): void {
  const tex = getBlockPlainText(block)
    .slice(start, end)
    .replaceAll(/^\$+|\$+$/g, "");
  // A formula from here on, also when its writer leaves the note before there is a picture.
  const { id } = replaceTextByBox(editor, block, { start, end }, BOX_TYPE.MATH, createMathBoxTemplateData("", tex));
  void addPicture(editor, id, tex);
}

/** Nobody waits for it: without a picture, a formula is drawn from its source. Nothing is added once it has another one. */
async function addPicture(editor: Editor, boxId: string, tex: string): Promise<void> {
  const src = await createPicture(editor, tex);
  if (!src || !editor.isValid()) return;
  const isWaiting = ({ attributes }: TextOp) => attributes?.id === boxId && attributes.tex === tex;
  const withPicture = (run: TextOp) => (isWaiting(run) ? { ...run, attributes: { ...run.attributes, src } } : run);
  amendBlocks(editor, (stored) =>
    stored.text?.some(isWaiting) ? { ...stored, text: stored.text.map(withPicture) } : stored,
  );
}

export function quickInputEmptyMath(editor: Editor, block: HTMLElement, offset: number): void {
  editor.editBox(
    insertBoxToBlock(editor, block, offset, BOX_TYPE.MATH, null, createMathBoxTemplateData("", "")),
    block,
  );
}

/** The `src` of a formula; "" when there is no picture. */
async function createPicture(editor: Editor, tex: string): Promise<string> {
  try {
    return tex.trim() ? await svgToUrl(editor, await mathjax2Svg(editor, tex)) : "";
  } catch {
    // The TeX is stored all the same, and the box shows what is wrong with it.
    return "";
  }
}
