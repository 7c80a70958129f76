// `npm run server`: the built server in this very process, so that signals reach it.
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { distDir } from "./folders.mjs";
import { buildIfStale, installPackages } from "./prepare.mjs";

installPackages();
buildIfStale();
await import(pathToFileURL(join(distDir, "server", "main.js")).href);
