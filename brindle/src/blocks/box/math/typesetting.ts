/** From TeX to SVG, with a typesetter that the page loads when it meets its first formula. */
import { delay, Locker } from "../../../../../base/index.ts";
import { assert } from "../../../../../commons/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { stringToDataUrl } from "../../../utils/dataUrls.ts";
import { loadPackagedScript } from "../../../utils/packagedScripts.ts";
import { filterSvg } from "./filterSvg.ts";

const SVG_TYPE = "image/svg+xml";
const REMEMBERED_FORMULAS = 500;
/** A note full of formulas lets the page breathe this often. */
const WORK_SLICE_MS = 20;
/** The TeX is stored only with its picture, and must not wait for ever on a network that has stalled. */
const UPLOAD_PATIENCE_MS = 10_000;

const SKIPPED_TAGS = ["script", "noscript", "style", "textarea", "pre", "code", "annotation", "annotation-xml", "body"];

interface Typesetter {
  startup: { promise: Promise<void> };
  texReset(): void;
  tex2svg(tex: string): HTMLElement;
}

/** Before the script has run, the global holds its configuration. */
const page = window as { MathJax?: object };
/** The typesetter is the page's, and so is the queue for it. */
const queue = new Locker();
const svgByTex = new Map<string, string>();
let workedMs = 0;

async function loadTypesetter(editor: Editor): Promise<Typesetter> {
  // An element with this id shows up under the same name, and a note can choose ids.
  if (Object.prototype.toString.call(page.MathJax) !== "[object Object]") {
    page.MathJax = {
      options: { skipHtmlTags: SKIPPED_TAGS, enableMenu: false, enableAssistiveMml: false },
      startup: { typeset: false },
      // "require" loads further scripts, and "noerrors" hides what is wrong.
      tex: { packages: { "[-]": ["require", "autoload", "noerrors"] } },
      // Each picture then holds its own glyphs, and needs no ids.
      svg: { fontCache: "none" },
    };
  }
  await loadPackagedScript(editor.options.cdn, "mathjax", "MathJax-script");
  const typesetter = page.MathJax as Typesetter;
  await typesetter.startup.promise;
  return typesetter;
}

/**
 * The markup of the formula's picture, safe to put into the page.
 * @throws with the typesetter's message when the TeX is faulty, or when the typesetter does not load.
 */
export async function mathjax2Svg(editor: Editor, tex: string): Promise<string> {
  return (
    svgByTex.get(tex) ??
    queue.run(async () => {
      const typesetter = await loadTypesetter(editor);
      if (workedMs > WORK_SLICE_MS) await delay((workedMs = 0));
      const startMs = performance.now();
      try {
        return svgByTex.get(tex) ?? remember(tex, typeset(typesetter, tex));
      } finally {
        workedMs += performance.now() - startMs;
      }
    })
  );
}

export async function mathjax2DataUrl(editor: Editor, tex: string): Promise<string> {
  return stringToDataUrl(await mathjax2Svg(editor, tex), SVG_TYPE);
}

/** The `src` under which a note keeps the picture; "" when it cannot be stored. */
export async function svgToUrl(editor: Editor, svg: string): Promise<string> {
  try {
    if (editor.isLocal()) return await stringToDataUrl(svg, SVG_TYPE);
    const upload = editor.uploadResource(new File([svg], "math.svg", { type: SVG_TYPE }));
    return await Promise.race([upload, delay(UPLOAD_PATIENCE_MS).then(() => "")]);
  } catch (error) {
    console.warn(`failed to store a formula: ${String(error)}`);
    return "";
  }
}

function typeset(typesetter: Typesetter, tex: string): string {
  typesetter.texReset();
  const result = typesetter.tex2svg(tex);
  const problem = result.querySelector("[data-mjx-error]")?.getAttribute("data-mjx-error");
  if (problem) throw new Error(problem);
  const svg = result.querySelector("svg");
  assert(svg, "the typesetter gave no picture");
  filterSvg(svg);
  return new XMLSerializer().serializeToString(svg);
}

function remember(tex: string, svg: string): string {
  const [oldest = ""] = svgByTex.keys();
  if (svgByTex.size >= REMEMBERED_FORMULAS) svgByTex.delete(oldest);
  svgByTex.set(tex, svg);
  return svg;
}
