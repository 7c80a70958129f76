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

/** Builds the TeX field in the container. What is typed there reaches the box at each pause. */
export function editMathjax(editor: Editor, container: HTMLElement, boxId: string, tex: string): void {
  const field = createElement("textarea", ["mathjax-editor"], createElement("div", ["mathjax-container"], container));
  Object.assign(field, { value: tex, spellcheck: false, ariaLabel: i18n.math.mathMenuName });

  const store = async () => {
    const typed = field.value;
    const src = await createPicture(editor, typed);
    // When the field has moved on, a later call stores it.
    if (typed !== field.value || !canChangeBox(editor, boxId)) return;
    editor.updateBoxData(boxId, { ...createMathBoxTemplateData(src, typed), invalid: undefined });
  };
  let cancelPause: Disposer | null = null;
  const endPause = () => {
    cancelPause?.();
    cancelPause = null;
  };
  field.addEventListener("input", () => {
    endPause();
    cancelPause = editor.later(() => {
      endPause();
      // The typesetter may have to load first, and the note may be closed meanwhile. A host waits for uploads.
      void editor.runUpload(store);
    }, TYPING_PAUSE_MS);
  });
  // The note may be closed next, and a host knows nothing of the pause.
  field.addEventListener("blur", () => {
    // The window may have lost the focus, and not the field.
    if (!tex && !field.value.trim() && document.activeElement !== field)
      editor.later(() => removeEmptyFormula(editor, boxId));
    if (!cancelPause || !editor.isValid() || !canChangeBox(editor, boxId)) return;
    endPause();
    void editor.runUpload(store);
  });
  editor.later(() => field.focus({ preventScroll: true }));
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
export async function convertInlineMath(editor: Editor, block: HTMLElement, start: number, end: number): Promise<void> {
  const tex = getBlockPlainText(block)
    .slice(start, end)
    .replaceAll(/^\$+|\$+$/g, "");
  // A formula from here on, also when its writer leaves the note before there is a picture.
  const { id } = replaceTextByBox(editor, block, { start, end }, BOX_TYPE.MATH, createMathBoxTemplateData("", tex));
  const src = await createPicture(editor, tex);
  if (!src || !editor.isValid()) return;
  const isWaiting = ({ attributes }: TextOp) => attributes?.id === id && attributes.tex === tex;
  const addPicture = (run: TextOp) => (isWaiting(run) ? { ...run, attributes: { ...run.attributes, src } } : run);
  amendBlocks(editor, (stored) =>
    stored.text?.some(isWaiting) ? { ...stored, text: stored.text.map(addPicture) } : stored,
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
