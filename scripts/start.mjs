// `npm start`: sets up what is missing and opens Orvella, or, without a display, serves it to a browser.
import { spawn } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { findChromium, isSnap } from "./findChromium.mjs";
import { distDir, rootDir } from "./folders.mjs";
import { buildIfStale, installChromium, installPackages, isOpen, isUpToDate } from "./prepare.mjs";
import { writeDesktopEntry } from "./writeDesktopEntry.mjs";

/** Electron's package only has its program after `node node_modules/electron/install.js`. */
function findElectron() {
  const folder = join(rootDir, "node_modules", "electron");
  const pathFile = join(folder, "path.txt");
  return existsSync(pathFile) ? join(folder, "dist", readFileSync(pathFile, "utf8")) : undefined;
}

/** @returns {[program: string, entry: string]} */
function chooseProgram() {
  const hasDisplay = process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY;
  if (!hasDisplay) return [process.execPath, "browser.js"];
  // Each shell keeps its own data, so nobody is moved to the other one without a word.
  if (process.env.ORVELLA_SHELL === "electron") {
    const electron = findElectron();
    if (electron) return [electron, "electron.js"];
    console.error("Electron's program is not installed. Run: node node_modules/electron/install.js");
    process.exit(1);
  }
  installChromium();
  const { ORVELLA_CHROMIUM, ORVELLA_USER_DATA } = process.env;
  const chromium = findChromium() ?? "";
  // AppArmor keeps snaps from hidden folders. Whoever names a program or a folder may know a pair that works.
  const hasAppArmor = existsSync("/sys/kernel/security/apparmor");
  if (hasAppArmor && !ORVELLA_CHROMIUM && !ORVELLA_USER_DATA && isSnap(chromium)) {
    console.error(`${chromium} is a snap, which can't open Orvella's folder. Please install Google Chrome,`);
    console.error("or set ORVELLA_CHROMIUM to the path of a Chromium that is no snap.");
    process.exit(1);
  }
  process.env.ORVELLA_CHROMIUM = chromium;
  return [process.execPath, "chromium.js"];
}

const hasUpdate = !isUpToDate();
if (hasUpdate && isOpen()) {
  const isMac = process.platform === "darwin";
  const quit = isMac ? "press Command+Q in its window" : 'choose "Quit Orvella" in the menu behind its name';
  console.log(`Orvella is open. To update it, ${quit}, then start it again.`);
  process.exit();
}
installPackages();
const [program, entry] = chooseProgram();
if (hasUpdate) buildIfStale();
if (entry === "chromium.js") writeDesktopEntry();

// Left by an editor's terminal, it would make Electron plain Node.
delete process.env.ELECTRON_RUN_AS_NODE;
// Electron does not start as root with its sandbox.
const switches = entry === "electron.js" && process.getuid?.() === 0 ? ["--no-sandbox"] : [];
const child = spawn(program, [...switches, join(distDir, "main", entry)], { stdio: "inherit" });
// The terminal sends it to the child too, which a second one would end in the middle of its quit.
process.on("SIGINT", () => {});
process.on("SIGTERM", () => child.kill("SIGTERM"));
// A signal that we passed on is a wish to quit; any other one is a crash.
child.on("exit", (code, signal) => process.exit(code ?? (signal === "SIGINT" || signal === "SIGTERM" ? 0 : 1)));
