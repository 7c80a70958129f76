import { playwright } from "@vitest/browser-playwright";
import { defineConfig, type TestProjectInlineConfiguration } from "vitest/config";
import { findImportedPackages } from "./scripts/findImportedPackages.ts";
import { launchOptionsForTests } from "./scripts/launchOptionsForTests.ts";
import { servePackagedFiles } from "./scripts/packagedFiles.ts";

/**
 * Browser tests reload in the middle of a run when a package is discovered late. Vite looks for packages only while its
 * cache is empty, but a change of this list empties it.
 */
const browserPackages = [
  ...findImportedPackages(["app", "base", "brindle", "commons", "imageeditor", "sdk", "syncworker"]),
  "react/jsx-dev-runtime",
];

const withServer = ["scripts/serveForTests.ts"];

export default defineConfig(({ mode }) => {
  // Benchmarks are written like tests; `npm run bench` picks them instead, one file at a time.
  const kind = mode === "bench" ? "bench" : "test";
  const timeoutMs = mode === "bench" ? 600_000 : 60_000;
  const common = { testTimeout: timeoutMs, hookTimeout: timeoutMs, expect: { poll: { timeout: 10_000 } } };

  const inNode = (name: string, folders: string, more: TestProjectInlineConfiguration["test"] = {}) => ({
    test: {
      ...common,
      name,
      include: [`{${folders}}/**/*.${kind}.ts`],
      ...more,
      exclude: ["**/*.browser.*", ...(more.exclude ?? [])],
    },
  });

  const inChromium = (name: string, folders: string, more: TestProjectInlineConfiguration["test"] = {}) => ({
    plugins: [servePackagedFiles()],
    optimizeDeps: { include: browserPackages },
    test: {
      ...common,
      name,
      include: [`{${folders}}/**/*.browser.${kind}.{ts,tsx}`],
      browser: {
        enabled: true,
        headless: true,
        screenshotFailures: false,
        viewport: { width: 1200, height: 800 },
        instances: [{ browser: "chromium" as const }],
        provider: playwright({
          // The test page and the server have different origins, and only the desktop shell adds the headers for that.
          launchOptions: launchOptionsForTests("--disable-web-security"),
        }),
      },
      ...more,
    },
  });

  return {
    test: {
      silent: mode === "bench" ? false : "passed-only",
      fileParallelism: mode !== "bench",
      maxWorkers: 4,
      projects: [
        inNode("unit", "app,base,brindle,commons,imageeditor,main,server", { exclude: ["brindle/src/ot/**"] }),
        inNode("client", "sdk,syncworker,brindle/src/ot", { globalSetup: withServer }),
        inChromium("editor", "base,brindle,commons,imageeditor,main", { exclude: ["brindle/src/ot/**"] }),
        inChromium("pages", "app,sdk,syncworker,brindle/src/ot", { globalSetup: withServer }),
        inNode("e2e", "e2e,e2e/*", {
          globalSetup: ["scripts/buildForTests.ts", ...withServer],
          testTimeout: Math.max(timeoutMs, 120_000),
          hookTimeout: Math.max(timeoutMs, 120_000),
          expect: { poll: { timeout: 30_000 } },
          // A journey's time goes into starting its clients. More at once only share the processor and near their limit.
          maxConcurrency: 2,
          sequence: { groupOrder: 1 },
        }),
      ],
    },
  };
});
