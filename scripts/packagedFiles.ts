// Packages that pages load on first use, as they are. They are served under "/packages/", by the build from its copies
// and during development straight from node_modules. Their digests are in brindle/src/utils/packagedScripts.ts.
import { cp, mkdir, readFile, writeFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { once } from "es-toolkit";
import { build, type Plugin } from "vite";
import { getDefaultDocXTemplate } from "../commons/docx/getDefaultDocXTemplate.ts";
import { rootDir } from "./folders.mjs";
import { joinModules } from "./joinModules.ts";

const ADDRESS_PREFIX = "/packages/";

/** Files or whole folders, relative to node_modules. */
const PACKAGED_FILES = [
  "@plantuml/core/emoji.js",
  "@plantuml/core/LICENSE",
  "@plantuml/core/openiconic.js",
  "@plantuml/core/themes.js",
  "@plantuml/core/viz-global.js",
  "@e965/xlsx/LICENSE",
  "chart.js/dist/chart.min.js",
  "chart.js/LICENSE.md",
  "dingbat-to-unicode/LICENSE",
  "docx-preview/LICENSE",
  "flowchart.js/license",
  "html-to-image/dist/html-to-image.js",
  "html-to-image/LICENSE",
  "mathjax/es5/tex-svg-full.js",
  "mathjax/LICENSE",
  "mermaid/dist/mermaid.min.js",
  "mermaid/LICENSE",
  "mermaid/THIRD_PARTY_NOTICES",
  "numfmt/LICENSE",
  "pptx-glimpse/LICENSE",
  "prismjs/components",
  "prismjs/plugins/autoloader/prism-autoloader.min.js",
  "prismjs/LICENSE",
  "raphael/raphael.min.js",
  "raphael/license.txt",
  "reveal.js/dist/reveal.js",
  "reveal.js/dist/reveal.css",
  "reveal.js/LICENSE",
];

const sourceOf = (path: string) => join(rootDir, "node_modules", path);

/** Scripts that are made here: ours that run the highlighter, draw, and write and read office files, and those of packages that ship none of this kind. */
const BUILT_FILES = new Map([
  ["highlightWorker.js", () => buildScript("brindle/src/blocks/code/highlightWorker.ts")],
  ["drawingFrame.js", () => buildScript("brindle/src/drawings/drawingFrame.ts")],
  ["docxWriter.js", () => buildScript("commons/docx/main.ts")],
  ["officeFrame.js", () => buildScript("app/editorext/files/office/officeFrame.ts")],
  ["sealedPage.html", () => readFile(join(rootDir, "base/sealedPage.html"), "utf8")],
  ["flowchartRenderer.js", () => joinModules(sourceOf("flowchart.js"), { raphael: "Raphael" })],
  ["@plantuml/core/renderer.js", () => toClassicScript(sourceOf("@plantuml/core/plantuml.js"), "PlantUML")],
]);

/** Of a module that imports nothing and ends with its exports, which become a global. The digest depends on no tool. */
async function toClassicScript(path: string, global: string): Promise<string> {
  const [, code, names = ""] = /^([^]*)export\s*\{([^}]*)\};?\s*$/.exec(await readFile(path, "utf8")) ?? [];
  const exports = names.replaceAll(/([\w$]+) as ([\w$]+)/g, "$2: $1");
  return `globalThis.${global} = (() => {\n"use strict";\n${code}\nreturn { ${exports} };\n})();\n`;
}

async function buildScript(entry: string): Promise<string> {
  const input = join(rootDir, entry);
  const rolldownOptions = {
    input,
    treeshake: { moduleSideEffects: (id: string) => id.endsWith("/polyfills.mjs") },
    // Only Vite's helper for loads on demand reads it, and a classic script has none.
    transform: { define: { "import.meta": "{}" } },
    output: { format: "iife" as const, codeSplitting: false },
  };
  const result = await build({
    configFile: false,
    root: rootDir,
    publicDir: false,
    logLevel: "warn",
    build: { target: "es2023", write: false, modulePreload: false, rolldownOptions },
  });
  if (!("output" in result)) throw new Error(`${entry} was not built.`);
  return result.output[0].code;
}

export async function copyPackagedFiles(servedDir: string): Promise<void> {
  for (const path of PACKAGED_FILES)
    await cp(sourceOf(path), join(servedDir, ADDRESS_PREFIX, path), { recursive: true });
  for (const [name, make] of BUILT_FILES) await writeFile(join(servedDir, ADDRESS_PREFIX, name), await make());
  // A deployment may put a template of its own in this place.
  await mkdir(join(servedDir, "docx"), { recursive: true });
  await writeFile(join(servedDir, "docx", "template.dotx"), getDefaultDocXTemplate());
}

/** Left to Vite the scripts would be rewritten as modules, and fail their digests. */
export function servePackagedFiles(): Plugin {
  return {
    name: "packaged-files",
    configureServer(server) {
      const built = new Map([...BUILT_FILES].map(([name, make]) => [name, once(make)]));
      server.middlewares.use(ADDRESS_PREFIX, (request, response, next) => {
        const path = new URL(request.url ?? "", "http://localhost").pathname.slice(1);
        const isListed = PACKAGED_FILES.some((listed) => path === listed || path.startsWith(`${listed}/`));
        const content = isListed ? readFile(sourceOf(path)) : built.get(path)?.();
        if (!content) return next();
        const type = { ".css": "text/css", ".html": "text/html" }[extname(path)] ?? "text/javascript";
        content.then(
          (bytes) => response.writeHead(200, { "content-type": `${type}; charset=utf-8` }).end(bytes),
          () => response.writeHead(404).end(),
        );
      });
    },
  };
}
