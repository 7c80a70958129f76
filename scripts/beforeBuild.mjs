// Runs before `npm run build`, whose own tools are packages that a fresh clone lacks.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { rootDir } from "./folders.mjs";
import { installPackages } from "./prepare.mjs";

if (!existsSync(join(rootDir, "node_modules"))) installPackages();
