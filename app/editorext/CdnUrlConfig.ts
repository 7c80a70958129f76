import type { ScriptAddresses } from "../../brindle/index.ts";

/**
 * Where every editor of the application finds the scripts that it loads on first use: the build's copies, on the page's
 * own origin (scripts/packagedFiles.ts). The editor runs one only if it has the digest of the pinned release.
 *
 * The diagram editor and the PlantUML server are outside services that get to read the diagrams. They are build
 * settings, and empty by default.
 */
export const CdnUrlConfig: ScriptAddresses = {
  mathjax: "/packages/mathjax/es5/tex-svg-full.js",
  mermaid: "/packages/mermaid/dist/mermaid.min.js",
  flowchart: ["/packages/raphael/raphael.min.js", "/packages/flowchartRenderer.js"],
  chartjs: "/packages/chart.js/dist/chart.min.js",
  drawioIframe: import.meta.env.VITE_DRAWIO_URL,
  plantuml: import.meta.env.VITE_PLANTUML_URL,
  prismCore: "/packages/prismjs/components/prism-core.min.js",
  prismLoader: "/packages/prismjs/plugins/autoloader/prism-autoloader.min.js",
};
