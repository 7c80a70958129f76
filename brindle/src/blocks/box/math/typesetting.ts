/** From TeX to SVG. The TeX comes from anybody who writes in the note, and a short one can keep a typesetter busy for ever. */
import { assert } from "../../../../../commons/index.ts";
import { type Drawer, drawInFrame } from "../../../drawings/drawInFrame.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { stringToDataUrl } from "../../../utils/dataUrls.ts";
import { filterSvg } from "./filterSvg.ts";

const SVG_TYPE = "image/svg+xml";
const REMEMBERED_FORMULAS = 500;

const svgByTex = new Map<string, Promise<string>>();

async function typeset(drawer: Drawer, tex: string): Promise<string> {
  const answer = await drawInFrame(drawer, "", { kind: "formula", code: tex });
  const markup = "svg" in answer ? answer.svg : "";
  const svg = new DOMParser().parseFromString(markup, "text/html").querySelector("svg");
  assert(svg, "the typesetter gave no picture");
  filterSvg(svg);
  return new XMLSerializer().serializeToString(svg);
}

/**
 * The markup of the formula's picture, safe to put into the page.
 * @throws with the typesetter's message when the TeX is faulty or takes too long, or when the typesetter does not load.
 */
export function mathjax2Svg(drawer: Drawer, tex: string): Promise<string> {
  const known = svgByTex.get(tex);
  if (known) return known;
  const [oldest = ""] = svgByTex.keys();
  if (svgByTex.size >= REMEMBERED_FORMULAS) svgByTex.delete(oldest);
  const svg = typeset(drawer, tex);
  svgByTex.set(tex, svg);
  // The next one tries again.
  svg.catch(() => svgByTex.delete(tex));
  return svg;
}

export async function mathjax2DataUrl(editor: Editor, tex: string): Promise<string> {
  return stringToDataUrl(await mathjax2Svg(editor, tex), SVG_TYPE);
}

/** The `src` under which a note keeps the picture; "" when it cannot be stored. */
export async function svgToUrl(editor: Editor, svg: string): Promise<string> {
  try {
    if (editor.isLocal()) return await stringToDataUrl(svg, SVG_TYPE);
    return await editor.uploadResource(new File([svg], "math.svg", { type: SVG_TYPE }));
  } catch (error) {
    console.warn(`failed to store a formula: ${String(error)}`);
    return "";
  }
}
