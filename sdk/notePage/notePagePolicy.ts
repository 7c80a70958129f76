// A note is shown on the application's own origin, beside the bridge. These policies are the second line of defence
// behind the HTML filter.

const DEPLOYMENT_PREFIXES = ["", "/xapp", "/mapp"];
/** The page's own, and the typesetter that it loads for formulas. Firefox takes what the worker passes for the worker's. */
const PAGE_SCRIPTS = ["/orvDocument/", "/packages/mathjax/es5/tex-svg-full.js", "/sw.js"];

/** Content-Security-Policy of a note's page: it runs the application's note scripts and none of the note. */
export function notePagePolicy(origin: string): string {
  const scripts = DEPLOYMENT_PREFIXES.flatMap((prefix) => PAGE_SCRIPTS.map((path) => origin + prefix + path));
  return `script-src ${scripts.join(" ")}; object-src 'none'; base-uri 'none'; form-action 'none'`;
}

/** Content-Security-Policy of a note's resources: one named ".html" or ".svg" can be opened as a document. */
export const NOTE_RESOURCE_POLICY = "sandbox; script-src 'none'; object-src 'none'";
