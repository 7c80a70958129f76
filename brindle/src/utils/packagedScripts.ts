import type { ScriptAddresses } from "../editor/EditorOptions.ts";
import { loadJsPromise } from "./loading.ts";

/**
 * The scripts that are loaded on first use, by their key in the option `cdn`: where the build serves its copy, and the
 * digest of the pinned release. scripts/packagedFiles.ts lists what the build copies.
 */
const PACKAGED_SCRIPTS = {
  chartjs: {
    url: "/packages/chart.js/dist/chart.min.js",
    integrity: "sha384-7NrRHqlWUj2hJl3a/dZj/a1GxuQc56mJ3aYsEnydBYrY1jR+RSt6SBvK3sHfj+mJ",
  },
  // The full build: the small one fetches its extensions by itself, unchecked.
  mathjax: {
    url: "/packages/mathjax/es5/tex-svg-full.js",
    integrity: "sha384-k13NcpPC0V9zRQ24+/m6CeP5t+OvYNPGQLGj5pY3t64DU6SutAI3bf3w6GLeS/Xv",
  },
  mermaid: {
    url: "/packages/mermaid/dist/mermaid.min.js",
    integrity: "sha384-TxQHtmX41zT7+Usuq2Lc2q3Scx8O5jnvSSzQp9Gc4i6ikEsihcZ8gi3eLehP3b5F",
  },
  pageRenderer: {
    url: "/packages/html-to-image/dist/html-to-image.js",
    integrity: "sha384-Tha/42qsYmpYmQ07pX+nJzkKumO0BzKJxK/uzVc7xyBQxVCUgQBhQIG8L7vXK+9C",
  },
  prismCore: {
    url: "/packages/prismjs/components/prism-core.min.js",
    integrity: "sha384-zLRFO4dwowZvh8kzutOb5AWhH7f39HeJp+N7PtHF1SQtTBnifRx0AtmvTYs3F4YV",
  },
  prismLoader: {
    url: "/packages/prismjs/plugins/autoloader/prism-autoloader.min.js",
    integrity: "sha384-Uq05+JLko69eOiPr39ta9bh7kld5PKZoU+fF7g0EXTAriEollhZ+DrN8Q/Oi8J2Q",
  },
} satisfies Partial<Record<keyof ScriptAddresses, ScriptSource>>;

/** The drawing library, then the renderer. */
const FLOWCHART_SCRIPTS: ScriptSource[] = [
  {
    url: "/packages/raphael/raphael.min.js",
    integrity: "sha384-5fwEhxN8gjmQlK6ngccfyi8BVu5leqLqTqliCXNoLVGCjpGfzJwJ2pS8BLDIxWSt",
  },
  {
    url: "/packages/flowchartRenderer.js",
    integrity: "sha384-8RAu0VXAu/wQ71U4W0HRAhawgmc103J+ONv0V6lffdKFblu9YDsRzvujLyGqOLqr",
  },
];

/** The layout of graphs, the renderer, and what it asks for by name. */
const PLANTUML_SCRIPTS: ScriptSource[] = [
  {
    url: "/packages/@plantuml/core/viz-global.js",
    integrity: "sha384-YulQ1+n4XOro2oW7iXn71KwRuvB3kgfnhF/PoSnkH870b1M89LSBo6SLUYzKPSSA",
  },
  {
    url: "/packages/@plantuml/core/renderer.js",
    integrity: "sha384-UBdicxD0fgol+pLa9yxt6BoTh3I7ljpPTQkss0v37weTFLFxwhWtUht4Atdpl5jl",
  },
  {
    url: "/packages/@plantuml/core/themes.js",
    integrity: "sha384-HMQr0P4BHqwzKicPMgBna0uJwXJ+K+8OpJ2DdyiC3PZz0s6fmn9+WzVr5DS9RoeB",
    isPart: true,
  },
  {
    url: "/packages/@plantuml/core/openiconic.js",
    integrity: "sha384-247bkD8bgqZWwEhaLXNJYEzEBdztgYHUGq0wPsC/JpISqha4qmcNIkLXTvWhwVPB",
    isPart: true,
  },
  {
    url: "/packages/@plantuml/core/emoji.js",
    integrity: "sha384-AhgCGyRwWyGw0ubLx080YG4cfOW0me0s2IkpT3c8YKfPW+scS48FHw8AoJX0/Sr3",
    isPart: true,
  },
];

const SLIDE_SHOW_SCRIPTS: ScriptSource[] = [
  {
    url: "/packages/reveal.js/dist/reveal.js",
    integrity: "sha384-rZIIVPQD/+U9IL3I62KrBHuVtPgYv+xdXvER5RBiVQRszJEJfLKRrcrZwI7fhcHT",
  },
];
const SLIDE_SHOW_SHEETS = ["/packages/reveal.js/dist/reveal.css"];

/** Built from blocks/code/highlightWorker.ts, and served beside the packages. */
export const HIGHLIGHT_WORKER_URL = "/packages/highlightWorker.js";

/** Built from drawingFrame.ts, and served there too. */
export const DRAWING_FRAME_URL = "/packages/drawingFrame.js";

/** Built from commons/docx, and served there too. */
export const DOCX_WRITER_URL = "/packages/docxWriter.js";

export interface ScriptSource {
  url: string;
  integrity: string;
  /** Waits until the script before it asks for it. */
  isPart?: boolean;
}

type ScriptKey = keyof typeof PACKAGED_SCRIPTS;

/** A host may serve a script from elsewhere, but only the same bytes: it runs with all rights of the page. */
export function getScriptSource(cdn: ScriptAddresses | undefined, key: ScriptKey): ScriptSource {
  const packaged = PACKAGED_SCRIPTS[key];
  return { ...packaged, url: cdn?.[key] ?? packaged.url };
}

function relocate(scripts: ScriptSource[], addresses: string[] = []): ScriptSource[] {
  return scripts.map((script, index) => ({ ...script, url: addresses[index] ?? script.url }));
}

/** What each kind of drawing needs, in this order. */
export function getDrawingScripts(cdn: ScriptAddresses | undefined) {
  return {
    mermaid: [getScriptSource(cdn, "mermaid")],
    plantuml: PLANTUML_SCRIPTS,
    flowchart: relocate(FLOWCHART_SCRIPTS, cdn?.flowchart),
    chart: [getScriptSource(cdn, "chartjs")],
    formula: [getScriptSource(cdn, "mathjax")],
  };
}

export function getSlideShowSources(cdn: ScriptAddresses | undefined): { scripts: ScriptSource[]; sheets: string[] } {
  return { scripts: relocate(SLIDE_SHOW_SCRIPTS, cdn?.revealjs?.js), sheets: cdn?.revealjs?.css ?? SLIDE_SHOW_SHEETS };
}

export function loadPackagedScript(cdn: ScriptAddresses | undefined, key: ScriptKey, elementId: string): Promise<void> {
  const { url, integrity } = getScriptSource(cdn, key);
  return loadJsPromise(url, elementId, integrity);
}
