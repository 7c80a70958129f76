import { readdirSync, readFileSync } from "node:fs";
import { isBuiltin } from "node:module";
import { join } from "node:path";
import { rootDir } from "./folders.mjs";

/** `import "x"`, `import("x")` and `import … from "x"`, but no import of types. */
const VALUE_IMPORT = /(?:^import (?!type )(?:[^;"]* from )?|^export (?!type )[^;"]* from |\bimport\()"([^".][^"]*)"/gm;
/** Style sheets, files taken as text, and the test runner itself. */
const NOT_BUNDLED = /\.css$|\?|^vite(st)?($|\/)/;
const RUNS_IN_NODE = /(?<!\.browser)\.(test|bench)\.ts$|\.config\.ts$/;

/** The modules of packages that the browser code of these folders imports, its tests included. */
export function findImportedPackages(folders: string[]): string[] {
  const files = folders.flatMap((folder) =>
    readdirSync(join(rootDir, folder), { recursive: true, encoding: "utf8" })
      .filter((name) => /\.tsx?$/.test(name) && !RUNS_IN_NODE.test(name))
      .map((name) => join(rootDir, folder, name)),
  );
  const names = files.flatMap((file) =>
    Array.from(readFileSync(file, "utf8").matchAll(VALUE_IMPORT), ([, name = ""]) => name),
  );
  return [...new Set(names)].filter((name) => !isBuiltin(name) && !NOT_BUNDLED.test(name)).toSorted();
}
