// The worker that colours code. It is built into a file of its own: the pages' policy allows no worker from a blob.
import { getScriptSource } from "../../utils/packagedScripts.ts";
import type { HighlightRequest, HighlightResult, HighlightWorkerMessage } from "./HighlightWorkerMessage.ts";

interface Highlighter {
  languages: Record<string, object | undefined>;
  highlight(code: string, grammar: object | undefined, language: string): string;
  plugins: { autoloader: { loadLanguages(keys: string[], done: () => void, failed: (key: string) => void): void } };
}

declare function importScripts(address: string): void;
declare const Prism: Highlighter;

const SCRIPTS = [getScriptSource(undefined, "prismCore"), getScriptSource(undefined, "prismLoader")] as const;

/** Those of the first "init". */
let addresses: string[] | undefined;
let inited = false;
let baseScriptUrl = "";
let queue = Promise.resolve();

/** The grammar loader adds script elements to a page; these import their script instead. */
class FakeScriptObject {
  onload?: () => void;
  onerror?: () => void;

  set src(path: string) {
    try {
      importScripts(`${baseScriptUrl}/${path}`);
      setTimeout(() => this.onload?.());
    } catch {
      // The loader reports it, through its handler.
      setTimeout(() => this.onerror?.());
    }
  }
}

const FakeBody = { appendChild() {}, removeChild() {} };

const FakeDocument = {
  // The highlighter looks for the script element that it stands in.
  currentScript: null,
  getElementsByTagName: () => [],
  body: FakeBody,
  createElement: () => new FakeScriptObject(),
  // The Markdown grammar looks for the elements of its code fences.
  getElementById: () => null,
};

/** `importScripts` takes no digest. */
async function importChecked(address: string, integrity: string): Promise<void> {
  const response = await fetch(address, { integrity });
  const blobUrl = URL.createObjectURL(new Blob([await response.arrayBuffer()], { type: "text/javascript" }));
  try {
    importScripts(blobUrl);
  } finally {
    URL.revokeObjectURL(blobUrl);
  }
}

/** Grammars have no digests, so they only ever come from the origin that served this worker. */
function findGrammarRoot(coreAddress: string): string {
  const isOwn = new URL(coreAddress, location.href).origin === location.origin;
  return (isOwn ? coreAddress : SCRIPTS[0].url).split("/components/")[0] ?? "";
}

async function init(): Promise<void> {
  if (inited) return;
  Object.assign(self, { Prism: { manual: true, disableWorkerMessageHandler: true }, document: FakeDocument });
  baseScriptUrl = findGrammarRoot(addresses?.[0] ?? SCRIPTS[0].url);
  for (const [index, { url, integrity }] of SCRIPTS.entries())
    await importChecked(addresses?.[index] ?? url, integrity);
  inited = true;
}

async function highlight(language: string, code: string): Promise<string> {
  await init();
  await new Promise<void>((resolve, reject) =>
    Prism.plugins.autoloader.loadLanguages([language], resolve, (key) => reject(new Error(`no grammar ${key}`))),
  );
  return Prism.highlight(code, Prism.languages[language], language);
}

async function highlightCode({ id, language, code }: HighlightRequest): Promise<void> {
  try {
    postMessage({ type: "highlightResult", id, html: await highlight(language, code) } satisfies HighlightResult);
  } catch (error) {
    console.info("failed to highlight", error);
    // The loader never asks twice for a grammar that failed, so the next request begins with a new one.
    inited = false;
  }
}

addEventListener("message", ({ data }: MessageEvent<HighlightWorkerMessage | null>) => {
  if (data?.type === "init") addresses ??= data.scripts;
  else if (data?.type === "highlight") queue = queue.then(() => highlightCode(data));
});
