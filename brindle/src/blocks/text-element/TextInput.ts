/** Sizes the text fields of input boxes to what they hold. */
import type { Editor } from "../../editor/Editor.ts";

const TEXT_INPUTS =
  '.editor-block.text-block .text-element .inline-plugin.editor-box-input.editor-box-input-text input[type="text"]';
const SPARE_WIDTH_PX = 4;
const FALLBACK_WIDTH_PX = 200;

let measuringContext: CanvasRenderingContext2D | null = null;

export function adjustTextInputSize(_editor: Editor, input: HTMLInputElement): void {
  // An empty field is measured by its placeholder; with neither, the width it already has stays.
  const text = input.value || input.placeholder;
  if (text) input.style.width = `${measure(text, getComputedStyle(input))}px`;
}

export function adjustAllTextInputSize(editor: Editor): void {
  for (const input of editor.rootContainer().querySelectorAll<HTMLInputElement>(TEXT_INPUTS)) {
    adjustTextInputSize(editor, input);
  }
}

function measure(text: string, style: CSSStyleDeclaration): number {
  // The context is made at the first measurement and shared by later ones; a null result is tried
  // again next time.
  measuringContext ??= document.createElement("canvas").getContext("2d");
  if (!measuringContext) return FALLBACK_WIDTH_PX;
  // The computed shorthand can be an empty string, so the font is then joined from its parts, with
  // size and family last as the syntax demands.
  measuringContext.font =
    style.font || [style.fontStyle, style.fontVariant, style.fontWeight, style.fontSize, style.fontFamily].join(" ");
  // Text measured at 60 gives 64.
  return measuringContext.measureText(text).width + SPARE_WIDTH_PX;
}
