// Runs in the frame of drawInFrame.ts. What a drawing's source does here reaches no note, and
// ends with the frame.
import type { Chart } from "chart.js";
import type { Mermaid } from "mermaid";
import {
  BEGIN_MESSAGE,
  DRAWING_FONT,
  type DrawingAnswer,
  type DrawingRequest,
  type FrameRequest,
  type PassedScript,
} from "./drawingRequests.ts";
import { drawMermaid } from "./drawMermaid.ts";
import { drawPlantuml, startPlantuml } from "./drawPlantuml.ts";
import { flattenSvg } from "./flattenSvg.ts";

interface Renderers {
  mermaid: Mermaid;
  flowchart: { parse(code: string): { drawSVG(holder: HTMLElement, looks: object): void } };
  Chart: typeof Chart;
  /** Before its script has run, the global holds its configuration. */
  MathJax: {
    startup: { promise?: Promise<void> };
    texReset(): void;
    tex2svg(tex: string): HTMLElement;
    tex2mml(tex: string): string;
  };
}

const FLOWCHART_LOOKS = { "line-width": 2, "arrow-end": "block-wide-long", "font-family": DRAWING_FONT };
const FLOWCHART_COLORS = {
  default: { "font-color": "#07142a", "line-color": "#505f79", "element-color": "#505f79", fill: "#ffffff" },
  dark: { "font-color": "#f0f0f0", "line-color": "#b9bfc8", "element-color": "#b9bfc8", fill: "#333333" },
};

const FORMULA_SETTINGS = {
  options: { enableMenu: false, enableAssistiveMml: false },
  startup: { typeset: false },
  // "require" loads further scripts, and "noerrors" hides what is wrong.
  tex: { packages: { "[-]": ["require", "autoload", "noerrors"] } },
  // Each picture then holds its own glyphs, and needs no ids.
  svg: { fontCache: "none" },
};

const renderers = Object.assign(window as unknown as Renderers, { MathJax: FORMULA_SETTINGS });

const loads = new Map<string, Promise<unknown>>();

function loadScript({ url, integrity, code }: PassedScript): Promise<unknown> {
  const known = loads.get(url);
  if (known) return known;
  const load = new Promise((resolve, reject) => {
    const src = code ? URL.createObjectURL(code) : url;
    const script = Object.assign(document.createElement("script"), { integrity, crossOrigin: "anonymous", src });
    script.addEventListener("load", resolve);
    script.addEventListener("error", () => reject(new Error(`The script ${url} didn't load correctly.`)));
    document.head.append(script);
  });
  loads.set(url, load);
  // The next drawing tries again.
  load.catch(() => loads.delete(url));
  return load;
}

function drawFormula(MathJax: Renderers["MathJax"], tex: string): DrawingAnswer {
  MathJax.texReset();
  const result = MathJax.tex2svg(tex);
  const failure = result.querySelector("[data-mjx-error]")?.getAttribute("data-mjx-error");
  return failure ? { failure } : { svg: result.innerHTML };
}

async function draw(request: DrawingRequest, holder: HTMLElement): Promise<DrawingAnswer> {
  const { mermaid, flowchart, Chart: Library, MathJax } = renderers;
  if (request.kind === "chart") {
    const { width, height, configuration } = request;
    const canvas = holder.appendChild(Object.assign(document.createElement("canvas"), { width, height }));
    const { options, ...rest } = Object(configuration) as ConstructorParameters<typeof Chart>[1];
    const start = performance.now();
    new Library(canvas, { ...rest, options: { ...options, responsive: false, animation: false } }).destroy();
    return { durationMs: performance.now() - start };
  }
  if (request.kind === "formula") {
    const { code } = request;
    const answer = drawFormula(MathJax, code);
    // The typesetter takes a "\\" between two formulas for a space, and draws them on one line.
    const mayHaveLines = code.includes("\\\\") && "svg" in answer && answer.svg.includes("mspace");
    const hasLines = mayHaveLines && MathJax.tex2mml(code).includes('linebreak="newline"');
    const lines = hasLines ? drawFormula(MathJax, `\\displaylines{${code}\n}`) : answer;
    return "svg" in lines ? lines : answer;
  }
  const { kind, code, theme } = request;
  if (kind === "mermaid") {
    await drawMermaid(mermaid, code, theme, holder);
  } else if (kind === "plantuml") {
    await drawPlantuml(code, holder);
  } else {
    flowchart.parse(code).drawSVG(holder, { ...FLOWCHART_COLORS[theme], ...FLOWCHART_LOOKS });
  }
  const svg = holder.querySelector("svg");
  return svg ? { svg: flattenSvg(svg) } : { failure: "nothing to draw" };
}

async function answer(request: DrawingRequest): Promise<DrawingAnswer> {
  const holder = document.body.appendChild(document.createElement("div"));
  try {
    return await draw(request, holder);
  } catch (error) {
    // The parsers throw plain records.
    const { str, message } = Object(error) as { str?: string; message?: string };
    return { failure: str ?? message ?? String(error) };
  } finally {
    document.body.replaceChildren();
  }
}

addEventListener("message", async ({ data: { scripts, request }, ports: [port] }: MessageEvent<FrameRequest>) => {
  try {
    for (const script of scripts) if (!script.isPart) await loadScript(script);
    if (request.kind === "formula") await renderers.MathJax.startup.promise;
    if (request.kind === "plantuml") await startPlantuml(scripts, loadScript);
  } catch (error) {
    return port?.postMessage({ failure: (error as Error).message });
  }
  port?.postMessage(BEGIN_MESSAGE);
  port?.postMessage(await answer(request));
});
// A page that is older than its server's build waits for this word, and passes no code.
parent.postMessage("drawingFrameReady", "*");
