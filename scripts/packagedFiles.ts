// Packages that pages load on first use, as they are. They are served under "/packages/", by the build from its copies
// and during development straight from node_modules. Their digests are in brindle/src/utils/packagedScripts.ts.
import { cp, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { build, type Plugin } from "vite";
import { rootDir } from "./folders.mjs";

const ADDRESS_PREFIX = "/packages/";

/** Files or whole folders, relative to node_modules. */
const PACKAGED_FILES = [
  "chart.js/dist/chart.min.js",
  "chart.js/LICENSE.md",
  "mathjax/es5/tex-svg-full.js",
  "mathjax/LICENSE",
  "prismjs/components",
  "prismjs/plugins/autoloader/prism-autoloader.min.js",
  "prismjs/LICENSE",
];

const sourceOf = (path: string) => join(rootDir, "node_modules", path);

/** The script that runs the highlighter, which is ours. */
const WORKER_FILE = "highlightWorker.js";

async function buildHighlightWorker(): Promise<string> {
  const input = join(rootDir, "brindle/src/blocks/code/highlightWorker.ts");
  const rolldownOptions = { input, treeshake: { moduleSideEffects: false }, output: { format: "iife" as const } };
  const result = await build({
    configFile: false,
    root: rootDir,
    publicDir: false,
    logLevel: "warn",
    build: { target: "es2023", write: false, modulePreload: false, rolldownOptions },
  });
  if (!("output" in result)) throw new Error("The highlighting worker was not built.");
  return result.output[0].code;
}

export async function copyPackagedFiles(servedDir: string): Promise<void> {
  for (const path of PACKAGED_FILES)
    await cp(sourceOf(path), join(servedDir, ADDRESS_PREFIX, path), { recursive: true });
  await writeFile(join(servedDir, ADDRESS_PREFIX, WORKER_FILE), await buildHighlightWorker());
}

/** Left to Vite the scripts would be rewritten as modules, and fail their digests. */
export function servePackagedFiles(): Plugin {
  return {
    name: "packaged-files",
    configureServer(server) {
      let worker: Promise<string> | undefined;
      server.middlewares.use(ADDRESS_PREFIX, (request, response, next) => {
        const path = new URL(request.url ?? "", "http://localhost").pathname.slice(1);
        const isListed = PACKAGED_FILES.some((listed) => path === listed || path.startsWith(`${listed}/`));
        if (!isListed && path !== WORKER_FILE) return next();
        const content = isListed ? readFile(sourceOf(path)) : (worker ??= buildHighlightWorker());
        content.then(
          (bytes) => response.writeHead(200, { "content-type": "text/javascript; charset=utf-8" }).end(bytes),
          () => response.writeHead(404).end(),
        );
      });
    },
  };
}
