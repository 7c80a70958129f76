import { assert, type BoxData } from "../../../../../commons/index.ts";
import { FILL_CHAR } from "../../../constant/characters.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { toError } from "../../../interface/errors.ts";
import { BOX_TYPE } from "../../../interface/enums.ts";
import { i18n } from "../../../locale/i18n.ts";
import { createElement } from "../../../utils/dom.ts";
import { canChangeBox, locateBox, replaceTextByBox } from "../boxActions.ts";
import type { BoxClass, BoxNode, BoxNodeChild } from "../BoxClass.ts";
import { createPanel, panelHooks } from "../boxPanel.ts";
import { asText } from "../storedFields.ts";
import { createMathBoxTemplateData, editMathjax } from "./formulaEditing.ts";
import { mathjax2Svg } from "./typesetting.ts";

const LOADING_CLASS = "box-math-loading";

/** Elements that are typeset, or about to be. A box whose TeX changes gets a new element. */
const typesetBoxes = new WeakSet<HTMLElement>();

/**
 * A formula: `tex` is its source, `src` its picture for exports and for the time until the typesetter has answered.
 * What is typeset for this page is only drawn. Put into the box's data, it would go out with the next typed key.
 */
export const mathBox: BoxClass = {
  ...panelHooks,
  customSuggestTheme: "math-box",
  supportMarkdown: true,
  createBoxData: async () => createMathBoxTemplateData("", ""),

  createNode(editor, data) {
    const tex = asText(data.tex);
    // With the TeX among them, two formulas never pass for the same drawing.
    return { ...describeFormula(editor, data), attributes: tex ? { role: "math", "aria-label": tex } : undefined };
  },

  async updateBox(editor, data, box) {
    const tex = asText(data.tex);
    if (!tex || typesetBoxes.has(box)) return;
    typesetBoxes.add(box);
    try {
      showFormula(box, await mathjax2Svg(editor, tex));
    } catch (error) {
      const { message } = toError(error);
      console.warn(`failed to update math: ${message}`);
      if (box.classList.contains(LOADING_CLASS)) showError(box, message);
    }
  },

  renderAutoSuggestItem(editor, _item, { data: { boxData } }) {
    assert(boxData, "the panel needs a formula box");
    const panel = createPanel(editor, "mathjax-container-popover");
    editMathjax(editor, panel, boxData.id, asText(boxData.tex));
    return panel;
  },

  handleBoxClicked(editor, data, block) {
    if (editor.isBlockWritable(block)) editor.editBox(data, block);
  },
};

function toFormula({ text, ...data }: BoxData): BoxData {
  return { ...data, ...createMathBoxTemplateData("", asText(text)) };
}

/**
 * Earlier releases stored a formula as "loading" until it had its picture, and so it stayed when its writer left before.
 * It shows as the formula that it was meant to be, and is stored as one when somebody opens it.
 */
export const loadingBox: BoxClass = {
  createNode: (editor, data) => mathBox.createNode(editor, toFormula(data)),
  updateBox: (editor, data, box) => mathBox.updateBox?.(editor, toFormula(data), box),

  handleBoxClicked(editor, data, block) {
    const place = canChangeBox(editor, data.id) ? locateBox(editor, data.id) : null;
    if (!place) return;
    const span = { start: place.offset, end: place.offset + 1 };
    const fields = createMathBoxTemplateData("", asText(data.text));
    editor.editBox(replaceTextByBox(editor, block, span, BOX_TYPE.MATH, fields), block);
  },
};

function describeText(text: string, ...classes: string[]): BoxNode {
  return { classes, children: [{ type: "text", text }] };
}

function describeFormula(editor: Editor, data: BoxData): BoxNode {
  const [src, invalid] = [asText(data.src), asText(data.invalid)];
  if (!asText(data.tex)) return describeText(i18n.math.emptyTeX, "box-math");
  if (!src && invalid) return describeText(invalid, "box-math", "error");
  if (!src) return describeText(i18n.math.loading, "box-math", LOADING_CLASS);
  const fill: BoxNodeChild = { type: "text", text: FILL_CHAR, classes: ["fill"] };
  return {
    classes: ["box-math", "editor-quick-editable"],
    children: [fill, { type: "image", src: editor.buildResourceUrl(src), attributes: { alt: "" } }, fill],
  };
}

function showFormula(box: HTMLElement, svg: string): void {
  const createFill = () => createElement("span", ["fill"], null, FILL_CHAR);
  box.classList.remove(LOADING_CLASS, "error");
  box.innerHTML = svg;
  box.prepend(createFill());
  box.append(createFill());
}

function showError(box: HTMLElement, message: string): void {
  box.classList.replace(LOADING_CLASS, "error");
  box.replaceChildren(createElement("span", null, null, message || i18n.math.invalidTeX));
}
