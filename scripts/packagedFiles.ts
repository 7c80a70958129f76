// Packages that pages load on first use, as they are. They are served under "/packages/", by the build from its copies
// and during development straight from node_modules. Their digests are in brindle/src/utils/packagedScripts.ts.
import { cp, readFile } from "node:fs/promises";
import { join } from "node:path";
import type { Plugin } from "vite";
import { rootDir } from "./folders.mjs";

const ADDRESS_PREFIX = "/packages/";

/** Files or whole folders, relative to node_modules. */
const PACKAGED_FILES = ["mathjax/es5/tex-svg-full.js", "mathjax/LICENSE"];

const sourceOf = (path: string) => join(rootDir, "node_modules", path);

export async function copyPackagedFiles(servedDir: string): Promise<void> {
  for (const path of PACKAGED_FILES)
    await cp(sourceOf(path), join(servedDir, ADDRESS_PREFIX, path), { recursive: true });
}

/** Left to Vite the scripts would be rewritten as modules, and fail their digests. */
export function servePackagedFiles(): Plugin {
  return {
    name: "packaged-files",
    configureServer(server) {
      server.middlewares.use(ADDRESS_PREFIX, (request, response, next) => {
        const path = new URL(request.url ?? "", "http://localhost").pathname.slice(1);
        if (!PACKAGED_FILES.some((listed) => path === listed || path.startsWith(`${listed}/`))) return next();
        readFile(sourceOf(path)).then(
          (bytes) => response.writeHead(200, { "content-type": "text/javascript; charset=utf-8" }).end(bytes),
          () => response.writeHead(404).end(),
        );
      });
    },
  };
}
