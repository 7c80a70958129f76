// Markdown and formulas are written as text and read rendered. The rendering stands in for the body, which is only
// hidden, so that it is never what gets saved.
import { escape } from "es-toolkit";
import { Marked, type TokenizerAndRendererExtension } from "marked";
import { query } from "./host.ts";
import { limitMacros, type TexReader } from "./limitMacros.ts";
import { createUnsaved, sanitize } from "./pageDom.ts";
import { readMarkdown } from "./readLines.ts";

const FORMULA = /\$\$[^]+?\$\$|\$(?!\s)[^$\n]*[^$\s]\$(?!\d)/;
const FORMULA_AHEAD = new RegExp(`^(?:${FORMULA.source})`);

interface Typesetter {
  startup?: { promise?: Promise<void>; typeset?: boolean };
  typesetPromise?: (elements: Element[]) => Promise<void>;
  tex?: object;
  options?: object;
}

/** Keeps the marks inside a formula from being read as Markdown. */
const formulas: TokenizerAndRendererExtension = {
  name: "formula",
  level: "inline",
  start: (text) => (text.includes("$") ? text.indexOf("$") : undefined),
  tokenizer: (text) => {
    const raw = FORMULA_AHEAD.exec(text)?.[0];
    return raw ? { type: "formula", raw } : undefined;
  },
  renderer: ({ raw }) => `<span class="orv-formula">${escape(raw)}</span>`,
};

let standIn: HTMLElement | undefined;
let typesetterLoaded: Promise<unknown> | undefined;
let renewLimit: ReturnType<typeof limitMacros> | undefined;

/** What the reader sees. */
export function getShownRoot(): HTMLElement {
  return standIn ?? document.body;
}

/** Shows these in the body's place; without any, the body again. */
export function showInstead(...nodes: Node[]): void {
  standIn?.remove();
  standIn = nodes.length > 0 ? createUnsaved("main", document.documentElement) : undefined;
  standIn?.classList.add("orv-editor-body", "orv-stand-in");
  standIn?.append(...nodes);
  // The styles hide the body behind it. Safari's :has() misses what is added to the root.
  if (standIn) document.body.before(standIn);
}

async function typeset(elements: Element[]): Promise<void> {
  const page = window as Window & { MathJax?: Typesetter };
  typesetterLoaded ??= new Promise((resolve, reject) => {
    const inlineMath = [
      ["$", "$"],
      ["\\(", "\\)"],
    ];
    page.MathJax = { startup: { typeset: false }, tex: { inlineMath }, options: { enableMenu: false } };
    const script = createUnsaved("script", document.head);
    script.addEventListener("load", resolve);
    script.addEventListener("error", () => reject(new Error("the typesetter did not load")));
    script.src = `${query.get("resourcesPath") ?? ""}/packages/mathjax/es5/tex-svg-full.js`;
  });
  await typesetterLoaded;
  await page.MathJax?.startup?.promise;
  const textLength = elements.reduce((length, { textContent }) => length + textContent.length, 0);
  renewLimit ??= limitMacros(page.MathJax as TexReader);
  renewLimit(textLength);
  await page.MathJax?.typesetPromise?.(elements);
  for (const style of document.querySelectorAll('style[id^="MJX-"]')) style.setAttribute("orv_style", "unsave");
}

/** Renders a note whose kind asks for it. Resolves when its formulas are set; they stay text if that fails. */
export async function showForReading(): Promise<void> {
  const kind = query.get("readerType");
  let withFormulas: Element[] = [];
  if (kind === "markdown") {
    const html = new Marked({ breaks: true, extensions: [formulas] }).parse(readMarkdown(document.body), {
      async: false,
    });
    showInstead(sanitize(html));
    withFormulas = [...getShownRoot().querySelectorAll(".orv-formula")];
  } else if (kind === "mathjax") {
    showInstead(...Array.from(document.body.childNodes, (node) => node.cloneNode(true)));
    withFormulas = [getShownRoot()];
  } else showInstead();
  if (withFormulas.length > 0) await typeset(withFormulas).catch((err: unknown) => console.error(err));
}
