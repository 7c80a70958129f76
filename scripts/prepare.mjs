// What a fresh clone lacks: packages, Chromium, a build. Only Node's own modules may be used here.
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { basename, delimiter, dirname, join } from "node:path";
import { findChromium } from "./findChromium.mjs";
import { findFirefox } from "./findFirefox.mjs";
import { distDir, rootDir } from "./folders.mjs";

const SOURCE_FOLDERS = [
  "app",
  "assets",
  "base",
  "brindle",
  "commons",
  "imageeditor",
  "main",
  "scripts",
  "sdk",
  "server",
  "syncworker",
];

const HOUR_MS = 3_600_000;

/**
 * @param {string} advice
 * @returns {never}
 */
function giveUp(advice) {
  console.error(advice);
  process.exit(1);
}

/**
 * @param {string} command
 * @param {string[]} args
 * @param {import("node:child_process").SpawnSyncOptions} [options]
 */
function run(command, args, options) {
  const settings = { cwd: rootDir, stdio: /** @type {const} */ ("inherit"), ...options };
  // On Windows npm is a batch file, which only a shell can start. Newer releases of Node warn of a shell with arguments.
  const isBatch = command === "npm" && process.platform === "win32";
  const { status } = isBatch
    ? spawnSync([command, ...args].join(" "), { ...settings, shell: true })
    : spawnSync(command, args, settings);
  return status === 0;
}

/**
 * Makes a folder in another place until it is whole: if that is cut short, the one from before an update still works.
 * Each run has its own place, since npm goes on for a while after Ctrl+C, and then deletes what it has installed.
 * @param {string} folder
 * @param {() => boolean} isCurrent
 * @param {(parent: string) => boolean} makeIn
 */
function renew(folder, isCurrent, makeIn) {
  const cacheDir = join(dirname(folder), ".cache");
  mkdirSync(cacheDir, { recursive: true });
  const place = mkdtempSync(join(cacheDir, "install-"));
  let isDone = makeIn(place);
  // Another run may have been quicker.
  if (isDone && !isCurrent()) {
    try {
      if (existsSync(folder)) renameSync(folder, join(place, "replaced"));
      renameSync(join(place, basename(folder)), folder);
    } catch {
      // A folder that another disk is mounted at can't be moved.
      isDone = isCurrent() || makeIn(dirname(folder));
    }
  }
  rmSync(place, { recursive: true, force: true });
  return isDone;
}

/** What runs that were cut short have left. In a young one somebody may still be at work. */
function removeLeftovers() {
  const cacheDir = join(rootDir, ".cache");
  try {
    for (const name of readdirSync(cacheDir)) {
      const place = join(cacheDir, name);
      if (name.startsWith("install") && statSync(place).mtimeMs < Date.now() - HOUR_MS)
        rmSync(place, { recursive: true, force: true });
    }
  } catch {
    // There is none, another run is removing it too, or it is another user's. Nothing depends on it.
  }
}

/**
 * @param {string} lockFile
 * @returns {Record<string, { version?: string, optional?: boolean }>}
 */
function packagesOf(lockFile) {
  try {
    return JSON.parse(readFileSync(join(rootDir, lockFile), "utf8")).packages;
  } catch {
    // There is none yet, or it is damaged: the packages are installed anew.
    return {};
  }
}

function hasAllPackages() {
  const installed = packagesOf("node_modules/.package-lock.json");
  return Object.entries(packagesOf("package-lock.json")).every(
    ([path, wanted]) => path === "" || wanted.optional || installed[path]?.version === wanted.version,
  );
}

/** Fails without this system's binaries. No build and no start can do without them. */
const LOAD_BINARIES = `
  process.on("uncaughtException", ({ message }) => {
    console.error(message);
    process.exit(1);
  });
  for (const name of ["libsql", "lightningcss", "rolldown"]) await import(name);
  (await import("esbuild")).transformSync("");
`;

/** Fills the folder's "node_modules" anew. Every package that we run ships its binaries, so none needs its install script. */
function installInto(/** @type {string} */ folder) {
  for (const name of ["package.json", "package-lock.json", ".npmrc"])
    if (folder !== rootDir) copyFileSync(join(rootDir, name), join(folder, name));
  return run("npm", ["ci", "--include=dev", "--ignore-scripts", "--loglevel=error"], { cwd: folder });
}

/** What the database's driver asks for there. Without it the window would open, but nobody could sign up. */
function checkWindows() {
  const { PATH = "", SYSTEMROOT = "" } = process.env;
  if (process.arch !== "x64") giveUp("On Windows, Orvella needs the Node.js for x64, also on an ARM processor.");
  const folders = [join(SYSTEMROOT, "System32"), ...PATH.split(delimiter)];
  if (!folders.some((folder) => existsSync(join(folder, "vcruntime140.dll"))))
    giveUp("Please install the Visual C++ Redistributable first: https://aka.ms/vs/17/release/vc_redist.x64.exe");
}

export function installPackages() {
  const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
  if (major < 20 || (major === 20 && minor < 19)) giveUp("Orvella needs Node.js 20.19 or later. Please update it.");
  if (process.platform === "win32") checkWindows();
  removeLeftovers();
  if (hasAllPackages()) return;
  console.log("Installing packages…");
  const isInstalled = renew(join(rootDir, "node_modules"), hasAllPackages, installInto);
  // To npm they are optional: it also reports success when it couldn't fetch them. Tried in place, since elsewhere those
  // from before an update would be found.
  const isWhole = isInstalled && run(process.execPath, ["--input-type=module", "--eval", LOAD_BINARIES]);
  if (isInstalled && !isWhole) rmSync(join(rootDir, "node_modules/.package-lock.json")); // The next start installs again.
  if (!isWhole) giveUp("The packages could not be installed. Check the network and try again.");
}

/** On Debian and its relatives; elsewhere nothing happens. Ubuntu's browsers are snaps, which are of no use to us. */
function installSystemPackage(/** @type {string} */ name) {
  if (!existsSync("/usr/bin/apt-get") || /^ID=ubuntu$/m.test(readFileSync("/etc/os-release", "utf8"))) return;
  console.log(`Installing ${name}…`);
  /** @param {string[]} args */
  const aptGet = (...args) => (process.getuid?.() === 0 ? run("apt-get", args) : run("sudo", ["apt-get", ...args]));
  if (aptGet("update", "-qq")) aptGet("install", "-y", "-qq", name);
}

export function installChromium() {
  if (!findChromium()) installSystemPackage("chromium");
  if (!findChromium())
    giveUp(
      "Orvella needs Chromium or Google Chrome (on Ubuntu the latter). Install it, or set ORVELLA_CHROMIUM to its path.",
    );
}

export function installFirefox() {
  if (!findFirefox()) installSystemPackage("firefox-esr");
  if (!findFirefox()) console.warn("There is no Firefox. Install it to have the test in e2e/firefox.test.ts run, too.");
}

/** Differs whenever something was changed of which the build is made. */
export function stampOfSources() {
  const files = SOURCE_FOLDERS.flatMap((folder) =>
    readdirSync(join(rootDir, folder), { recursive: true, encoding: "utf8" }).map((name) => join(folder, name)),
  ).filter((file) => !/\.(test|bench)\.|\.DS_Store$/.test(file));
  const state = ["package-lock.json", ...files.sort()].map((file) => {
    const stat = statSync(join(rootDir, file));
    // Archives and container images keep whole seconds.
    return stat.isFile() ? `${file} ${stat.size} ${Math.trunc(stat.mtimeMs / 1000)}` : "";
  });
  return createHash("sha256").update(state.join("\n")).digest("hex");
}

/** A whole build leaves here what it was made of. */
export const stampFile = join(distDir, ".built");

function isBuilt() {
  return existsSync(stampFile) && readFileSync(stampFile, "utf8") === stampOfSources();
}

export function isUpToDate() {
  return hasAllPackages() && isBuilt();
}

/** Whether a window is open, which has parts of the packages and the build yet to load. Brings it to the front. */
export function isOpen() {
  // In a fresh clone it fails for want of packages, and nothing can be open from there.
  return run(process.execPath, ["--import", "tsx", join("scripts", "callRunningInstance.ts")], { stdio: "ignore" });
}

export function buildIfStale() {
  if (isBuilt()) return;
  console.log("Building…");
  const buildInto = (/** @type {string} */ folder) => {
    const env = { ...process.env, ORVELLA_DIST: join(folder, basename(distDir)) };
    return run("npm", ["run", "--silent", "build"], { env });
  };
  if (!renew(distDir, isBuilt, buildInto)) giveUp("The build failed; the messages above say where.");
}
