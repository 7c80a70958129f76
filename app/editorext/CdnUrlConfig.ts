import type { ScriptAddresses } from "../../brindle/index.ts";

/**
 * Where every editor of the application finds the scripts that it loads on first use: the build's copies, on the page's
 * own origin (scripts/packagedFiles.ts). The editor runs one only if it has the digest of the pinned release.
 */
export const CdnUrlConfig: ScriptAddresses = {
  mathjax: "/packages/mathjax/es5/tex-svg-full.js",
  prismCore: "/packages/prismjs/components/prism-core.min.js",
  prismLoader: "/packages/prismjs/plugins/autoloader/prism-autoloader.min.js",
};
