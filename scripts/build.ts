// Builds the named targets, or all of them. The layout of the result:
//   main/    the main process and the scripts that it puts into pages
//   server/  the local server
//   pages/   everything served under a name without "/"
//   orvres/  everything served under a deeper path, the block editor among it
import { cp, mkdir, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { join, relative } from "node:path";
import { build, type InlineConfig } from "vite";
import { distDir, rootDir } from "./folders.mjs";
import { copyPackagedFiles } from "./packagedFiles.ts";
import { stampFile, stampOfSources } from "./prepare.mjs";
import { writeFileList } from "./writeFileList.ts";

// A test run has set it to "test", which would give the journeys and benchmarks the slow development builds.
process.env.NODE_ENV = "production";

const { version } = JSON.parse(await readFile(join(rootDir, "package.json"), "utf8")) as { version: string };

const common = {
  configFile: false,
  root: rootDir,
  publicDir: false,
  logLevel: "warn",
  define: { "import.meta.env.VITE_APP_VERSION": JSON.stringify(version) },
} satisfies InlineConfig;

const output = { target: "es2023", emptyOutDir: false, reportCompressedSize: false, chunkSizeWarningLimit: 2000 };

/** Whoever starts the application sees this build's output, so it keeps quiet about what needs no action. */
const checks = { bundlerTimings: false };

/** Without this, whoever imports anything from base or commons would get every package that those folders use. */
const treeshake = {
  moduleSideEffects: (id: string) =>
    /^(base|commons|node_modules[/\\](dexie|mime))[/\\]/.test(relative(rootDir, id)) ? false : undefined,
};

/** A program for Node. Its packages stay in node_modules, but for those whose many files would slow its start. */
function nodeProgram(entries: Record<string, string>, folder: string) {
  return build({
    ...common,
    // Leaves the logger's database out.
    define: { ...common.define, "typeof indexedDB": JSON.stringify("undefined") },
    ssr: { noExternal: ["zod", "dexie", "mime", "es-toolkit"] },
    build: {
      ...output,
      ssr: true,
      outDir: join(distDir, folder),
      rolldownOptions: {
        input: entries,
        treeshake,
        checks,
        external: ["electron"],
        output: { entryFileNames: "[name].js", chunkFileNames: "[name].js" },
      },
    },
  });
}

/** One self-contained script that a page or worker runs without a module loader. */
function classicScript(entry: string, file: string, format: "iife" | "cjs" = "iife") {
  return build({
    ...common,
    // ShareDB tries Node's "util" first and takes "inherits" when that has nothing for it.
    resolve: { alias: [{ find: /^util$/, replacement: "inherits" }] },
    define: { ...common.define, "process.env.NODE_ENV": JSON.stringify("production") },
    build: {
      ...output,
      outDir: distDir,
      modulePreload: false,
      rolldownOptions: {
        input: join(rootDir, entry),
        treeshake,
        checks,
        // The data layer loads the pinyin dictionary on demand, which the sync worker never makes.
        external: ["electron", "pinyin-pro"],
        // Only Vite's helper for such loads reads it, and a classic script has none.
        transform: { define: { "import.meta": "{}" } },
        output: { format, entryFileNames: file, codeSplitting: false },
      },
    },
  });
}

/** A page with its scripts. Each is built by itself, so that none loads the code of another. */
function page(folder: string, file: string) {
  const flat = { entryFileNames: "[name].js", chunkFileNames: "[name].js", assetFileNames: "[name][extname]" };
  return build({
    ...common,
    root: join(rootDir, folder),
    worker: { rolldownOptions: { output: flat } },
    build: {
      ...output,
      outDir: join(distDir, "pages"),
      rolldownOptions: {
        input: join(rootDir, folder, file),
        output: flat,
        treeshake,
        checks,
        // The UI packages mark their modules with "use client", which means nothing without server rendering.
        onLog: (level, log, report) => (log.code === "MODULE_LEVEL_DIRECTIVE" ? undefined : report(level, log)),
      },
    },
  });
}

const targets: Record<string, () => Promise<unknown>> = {
  main: () =>
    Promise.all([
      nodeProgram(
        {
          chromium: "main/shell/chromium/main.ts",
          electron: "main/shell/electron/main.ts",
          browser: "main/start/serveToBrowser.ts",
        },
        "main",
      ),
      classicScript("main/shell/chromium/pageScript.ts", "main/chromiumPage.js"),
      classicScript("main/shell/electron/preload.ts", "main/electronPreload.cjs", "cjs"),
    ]),
  server: () =>
    nodeProgram(
      {
        main: "server/main.ts",
        wordProcess: "server/imports/wordProcess.ts",
        drawingProcess: "server/http/drawingProcess.ts",
      },
      "server",
    ),
  pages: () =>
    Promise.all([
      page("app", "index.html"),
      page("imageeditor", "image-editor.html"),
      classicScript("main/bridge/browser/main.ts", "pages/bridge.js"),
      classicScript("app/viewers/legacy/page/main.ts", "orvres/orvDocument/notePage.js"),
      classicScript("app/sharedNote/main.ts", "pages/sharedNote.js"),
    ]),
  worker: () => classicScript("syncworker/main.ts", "pages/sw.js"),
  brindle: () => classicScript("brindle/index.ts", "orvres/brindle/brindle.js"),
  packages: () => copyPackagedFiles(join(distDir, "orvres")),
  assets: () => cp(join(rootDir, "assets"), distDir, { recursive: true }),
};

const names = process.argv.slice(2);
const stamp = stampOfSources();
if (names.length === 0) await rm(distDir, { recursive: true, force: true });
// The folders that several targets write into. Copying would fail where another target makes one at the same moment.
for (const name of ["orvres", "pages"]) await mkdir(join(distDir, name), { recursive: true });
await Promise.all(
  (names.length > 0 ? names : Object.keys(targets)).map((name) => {
    const target = targets[name];
    if (!target) throw new Error(`Unknown target "${name}". There are: ${Object.keys(targets).join(", ")}.`);
    return target();
  }),
);
await writeFileList(distDir, version);

// Outside the project the Node programs would find neither their packages nor their module type.
if (relative(rootDir, distDir).startsWith("..")) {
  await cp(join(rootDir, "package.json"), join(distDir, "package.json"));
  await rm(join(distDir, "node_modules"), { force: true });
  await symlink(join(rootDir, "node_modules"), join(distDir, "node_modules"), "junction");
}
// Last: a build that failed halfway is made again. One of single targets tells nothing of the others.
if (names.length === 0) await writeFile(stampFile, stamp);
