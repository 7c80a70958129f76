// `npm test`: sets up what is missing, then runs every check.
import { spawnSync } from "node:child_process";
import { rootDir } from "./folders.mjs";
import { buildIfStale, installChromium, installFirefox, installPackages } from "./prepare.mjs";

/** @param {string} script */
function npmRun(script) {
  const { status } = spawnSync(`npm run --silent ${script}`, { cwd: rootDir, stdio: "inherit", shell: true });
  if (status !== 0) process.exit(status ?? 1);
}

installPackages();
installChromium();
installFirefox();
console.log("Checking types, lint and format…");
npmRun("check");
buildIfStale();
npmRun("vitest");
