// `npm run server`: the built server in this very process, so that signals reach it.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { distDir } from "./folders.mjs";
import { buildIfStale, installPackages } from "./prepare.mjs";

const program = join(distDir, "server", "main.js");
if (!existsSync(program)) {
  installPackages();
  buildIfStale();
}
await import(pathToFileURL(program).href);
