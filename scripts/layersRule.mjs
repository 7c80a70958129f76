// A lint rule: who may import whom. Its table stands in `.oxlintrc.json`.
import { dirname, relative, resolve, sep } from "node:path";
import { rootDir } from "./folders.mjs";

/**
 * @typedef {object} Layers
 * @property {Record<string, string[]>} folders What each folder may import. "types of x" allows only types.
 * @property {string[]} floors Inside one folder: each part may import those before it, and nothing else there.
 */

/**
 * What is wrong with the import, if anything.
 * @param {Layers} layers
 * @param {string} from
 * @param {string} to
 * @param {boolean} onlyTypes
 * @returns {string | undefined}
 */
function findFault({ folders, floors }, from, to, onlyTypes) {
  const importer = from.split("/", 1)[0] ?? "";
  const [folder = "", next] = to.split("/");
  const allowed = folders[importer];
  if (!allowed || !(folder in folders) || next === "testing") return undefined;
  if (folder === importer) {
    const [floor, target] = [from, to].map((path) => floors.findIndex((name) => path.startsWith(`${name}/`)));
    // A new part that the table lacks stands below all others, so that it can't be forgotten.
    return Number(floor) < Number(target) ? `${from} stands below ${to}.` : undefined;
  }
  if (onlyTypes && allowed.includes(`types of ${folder}`)) return undefined;
  if (!allowed.includes(folder)) return `${importer} does not know ${folder}.`;
  return next === "index.ts" ? undefined : `Import ${folder} through ${folder}/index.ts.`;
}

const imports = {
  meta: { schema: false },
  /** @param {any} context */
  create(context) {
    const path = relative(rootDir, context.filename).replaceAll(sep, "/");
    /** @param {any} node */
    const check = (node) => {
      const name = node.source?.value;
      if (typeof name !== "string" || !name.startsWith(".")) return;
      const target = relative(rootDir, resolve(dirname(context.filename), name)).replaceAll(sep, "/");
      const onlyTypes = node.type === "TSImportType" || (node.importKind ?? node.exportKind) === "type";
      const message = findFault(context.options[0], path, target, onlyTypes);
      if (message) context.report({ node, message });
    };
    return {
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      ImportExpression: check,
      TSImportType: check,
    };
  },
};

export default { meta: { name: "layers" }, rules: { imports } };
