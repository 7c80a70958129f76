// Runs before `npm run build`, whose own tools are packages that a fresh clone lacks, and a copy after an update may.
import { installPackages } from "./prepare.mjs";

installPackages();
