import { playwright } from "@vitest/browser-playwright";
import { defineConfig, type TestProjectInlineConfiguration } from "vitest/config";
import { findImportedPackages } from "./scripts/findImportedPackages.ts";
import { launchOptionsForTests } from "./scripts/launchOptionsForTests.ts";
import { servePackagedFiles } from "./scripts/packagedFiles.ts";
import { serveModulesOnce } from "./scripts/serveModulesOnce.ts";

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
  // Time limits only end what hangs. They are wide, because a busy machine is many times slower than an idle one.
  const timeoutMs = mode === "bench" ? 600_000 : 120_000;
  const common = { testTimeout: timeoutMs, hookTimeout: timeoutMs, expect: { poll: { timeout: 30_000 } } };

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
    plugins: [servePackagedFiles(), serveModulesOnce()],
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
          launchOptions: launchOptionsForTests(
            // The test page and the server have different origins, and only the desktop shell adds the headers for that.
            "--disable-web-security",
            // A test runs in a frame. The new process of an embedded page may give the focus back to the top of the page.
            "--disable-site-isolation-trials",
          ),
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
        inNode("unit", "app,base,brindle,commons,imageeditor,main,scripts,server", { exclude: ["brindle/src/ot/**"] }),
        inNode("client", "sdk,syncworker,brindle/src/ot", { globalSetup: withServer }),
        inChromium("editor", "base,brindle,commons,imageeditor,main", { exclude: ["brindle/src/ot/**"] }),
        inChromium("pages", "app,sdk,syncworker,brindle/src/ot", { globalSetup: withServer }),
        inNode("e2e", "e2e,e2e/*", {
          globalSetup: ["scripts/serveForJourneys.ts"],
          testTimeout: Math.max(timeoutMs, 300_000),
          hookTimeout: Math.max(timeoutMs, 300_000),
          expect: { poll: { timeout: 60_000 } },
          // One journey keeps about two cores busy. More at once would only make each of them slower.
          maxWorkers: 5,
          maxConcurrency: 1,
          sequence: { groupOrder: 1 },
        }),
      ],
    },
  };
});
