import type { ScriptAddresses } from "../editor/EditorOptions.ts";
import { loadJsPromise } from "./loading.ts";

/**
 * The scripts that are loaded on first use, by their key in the option `cdn`: where the build serves its copy, and the
 * digest of the pinned release. scripts/packagedFiles.ts lists what the build copies.
 */
const PACKAGED_SCRIPTS = {
  chartjs: {
    url: "/packages/chart.js/dist/chart.min.js",
    integrity: "sha384-7NrRHqlWUj2hJl3a/dZj/a1GxuQc56mJ3aYsEnydBYrY1jR+RSt6SBvK3sHfj+mJ",
  },
  // The full build: the small one fetches its extensions by itself, unchecked.
  mathjax: {
    url: "/packages/mathjax/es5/tex-svg-full.js",
    integrity: "sha384-k13NcpPC0V9zRQ24+/m6CeP5t+OvYNPGQLGj5pY3t64DU6SutAI3bf3w6GLeS/Xv",
  },
  prismCore: {
    url: "/packages/prismjs/components/prism-core.min.js",
    integrity: "sha384-PaQZZf9KxcBHQO7CyhqHhR5hBMEzp71jme/VL0WydL8SH8SJwPE/kLH9rsbu++QU",
  },
  prismLoader: {
    url: "/packages/prismjs/plugins/autoloader/prism-autoloader.min.js",
    integrity: "sha384-nfcbl2AYmBZ8nZ87MKaRzQQl3cY3S0U0tTODp4zGxOypjD+Sp6jZuVzLfeaNpqFS",
  },
} satisfies Partial<Record<keyof ScriptAddresses, ScriptSource>>;

/** Built from blocks/code/highlightWorker.ts, and served beside the packages. */
export const HIGHLIGHT_WORKER_URL = "/packages/highlightWorker.js";

export interface ScriptSource {
  url: string;
  integrity: string;
}

type ScriptKey = keyof typeof PACKAGED_SCRIPTS;

/** A host may serve a script from elsewhere, but only the same bytes: it runs with all rights of the page. */
export function getScriptSource(cdn: ScriptAddresses | undefined, key: ScriptKey): ScriptSource {
  const packaged = PACKAGED_SCRIPTS[key];
  return { ...packaged, url: cdn?.[key] ?? packaged.url };
}

export function loadPackagedScript(cdn: ScriptAddresses | undefined, key: ScriptKey, elementId: string): Promise<void> {
  const { url, integrity } = getScriptSource(cdn, key);
  return loadJsPromise(url, elementId, integrity);
}
