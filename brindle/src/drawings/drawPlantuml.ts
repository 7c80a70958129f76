// PlantUML's own engine, translated from Java. It draws what is wrong with a source, and asks for its parts by the names
// of their files.
import type { PassedScript } from "./drawingRequests.ts";

type Callback = (text: string) => void;

interface PlantumlGlobals {
  PlantUML: { renderToString(lines: string[], onDrawn: Callback, onFailed: Callback, options: object): void };
  PLANTUML_STDLIB_LOADER(file: string, onLoaded: () => void, onFailed: Callback): void;
}

const globals = window as unknown as PlantumlGlobals;

/** Of the libraries that the source includes, those that we don't have. */
let missing: string[] = [];

/** A source may leave out its first and last line, or have remarks before them. A wireframe has two beginnings. */
function toLines(code: string): string[] {
  const start = code.search(/^[ \t]*@start/m);
  const begun = start < 0 ? `@startuml\n${code}` : code.slice(start).trimStart();
  const source = begun.replace(/^@startuml\s+salt\b/, "@startsalt");
  const end = /^[ \t]*@end/m.test(source) ? "" : `\n@end${/^@start(\w*)/.exec(source)?.[1]}`;
  return (source + end).split(/\r?\n/);
}

/** The picture of a failure names the engine and the place, repeats the source as far as there, and tells the reason. */
function findFailure(picture: HTMLElement): string | undefined {
  const texts = Array.from(picture.querySelectorAll("text"), ({ textContent }) => textContent);
  const [title = "", place = "", ...lines] = texts;
  // Its advice is to look for a newer engine.
  if (title.startsWith("Diagram not supported"))
    return `"${texts.find((text) => text.startsWith("@start"))}" is not available here.`;
  if (!/^\[From .+ \(line \d+\) \]$/.test(place)) return undefined;
  return [...lines, ...missing.map((name) => `The library "${name}" is not available here.`)].join("\n").trim();
}

function render(lines: string[]): Promise<string> {
  return new Promise((resolve, reject) => {
    const fail = (reason: string) => reject(new Error(reason.replace(/^[\w.]+: /, "")));
    // It would refuse what is higher than a few screens. The page has limits of its own.
    globals.PlantUML.renderToString(lines, resolve, fail, { maxSvgSize: 0 });
  });
}

/** @throws The engine's word on what is wrong. */
export async function drawPlantuml(code: string, holder: HTMLElement): Promise<void> {
  const lines = toLines(code);
  missing = [];
  // Its code needs less of the stack once the browser has compiled it: what failed by that succeeds the second time.
  holder.innerHTML = await render(lines).catch(() => render(lines));
  const failure = findFailure(holder);
  if (failure !== undefined) throw new Error(failure);
}

let start: Promise<void> | undefined;

/** The engine's first drawing takes seconds, whatever the source is: that time isn't the source's. */
export function startPlantuml(
  scripts: PassedScript[],
  load: (script: PassedScript) => Promise<unknown>,
): Promise<void> {
  globals.PLANTUML_STDLIB_LOADER = (file, onLoaded, onFailed) => {
    const script = scripts.find(({ url }) => url.endsWith(`/${file}`));
    if (script) return void load(script).then(onLoaded, (error: Error) => onFailed(error.message));
    missing.push(file.replace(/\..*/, ""));
    onFailed(file);
  };
  // It reports each of its steps.
  console.log = () => {};
  start ??= drawPlantuml("class A", document.createElement("div"));
  return start;
}
