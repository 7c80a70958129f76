import { readdir, readFile } from "node:fs/promises";
import { basename, join } from "node:path";

/**
 * One classic script of a package that comes as CommonJS files only: "index.js" and those in "src". The files are put
 * together as they are, so that the script's digest depends on the package's release and on no tool.
 *
 * @param globals For each other package that it requires, the global that stands for it.
 */
export async function joinModules(packageDir: string, globals: Record<string, string>): Promise<string> {
  const sources = (await readdir(join(packageDir, "src"))).toSorted().map((name) => join("src", name));
  const definitions = Object.entries(globals).map(([name, global]) => [name, `module.exports = ${global};`]);
  for (const path of ["index.js", ...sources])
    definitions.push([basename(path, ".js"), await readFile(join(packageDir, path), "utf8")]);

  return `(() => {
const definitions = {${definitions.map(([name, code]) => `"${name}"(require, module, exports) {\n${code}\n}`).join(",\n")}};
const modules = {};
function require(path) {
  const name = path.split("/").pop();
  if (!modules[name]) definitions[name](require, (modules[name] = { exports: {} }), modules[name].exports);
  return modules[name].exports;
}
require("index");
})();
`;
}
