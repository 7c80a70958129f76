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
import { join } from "node:path";
import { findChromium } from "./findChromium.mjs";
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
 */
function run(command, args, cwd = rootDir) {
  // On Windows npm is a batch file, which only a shell can start.
  const shell = command === "npm" && process.platform === "win32";
  return spawnSync(command, args, { cwd, stdio: "inherit", shell }).status === 0;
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

/** Fills the folder's "node_modules" anew. Every package that we run ships its binaries, so none needs its install script. */
function installInto(/** @type {string} */ folder) {
  if (!run("npm", ["ci", "--include=dev", "--ignore-scripts", "--loglevel=error"], folder))
    giveUp("The packages could not be installed. Check the network and try again.");
}

function hasAllPackages() {
  const installed = packagesOf("node_modules/.package-lock.json");
  return Object.entries(packagesOf("package-lock.json")).every(
    ([path, wanted]) => path === "" || wanted.optional || installed[path]?.version === wanted.version,
  );
}

export function installPackages() {
  const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
  if (major < 20 || (major === 20 && minor < 19)) giveUp("Orvella needs Node.js 20.19 or later. Please update it.");
  if (hasAllPackages()) return;
  console.log("Installing packages…");
  // In another place until all are there: if it is cut short, the version before the update still starts. Each run has
  // its own, since npm goes on for a while after Ctrl+C, and then deletes what it has installed.
  const cacheDir = join(rootDir, ".cache");
  mkdirSync(cacheDir, { recursive: true });
  for (const name of readdirSync(cacheDir)) {
    const folder = join(cacheDir, name);
    if (name.startsWith("install") && statSync(folder).mtimeMs < Date.now() - HOUR_MS)
      rmSync(folder, { recursive: true });
  }
  const newDir = mkdtempSync(join(cacheDir, "install-"));
  for (const name of ["package.json", "package-lock.json", ".npmrc"])
    copyFileSync(join(rootDir, name), join(newDir, name));
  installInto(newDir);
  // Another run may have been quicker.
  if (!hasAllPackages()) {
    const packages = join(rootDir, "node_modules");
    try {
      if (existsSync(packages)) renameSync(packages, join(newDir, "replaced"));
      renameSync(join(newDir, "node_modules"), packages);
    } catch {
      // A folder that another disk is mounted at can't be moved.
      installInto(rootDir);
    }
  }
  rmSync(newDir, { recursive: true, force: true });
}

export function installChromium() {
  if (findChromium()) return;
  if (existsSync("/usr/bin/apt-get")) {
    console.log("Installing Chromium…");
    /** @param {string[]} args */
    const aptGet = (...args) => (process.getuid?.() === 0 ? run("apt-get", args) : run("sudo", ["apt-get", ...args]));
    if (aptGet("update", "-qq")) aptGet("install", "-y", "-qq", "chromium");
  }
  if (!findChromium())
    giveUp("Orvella needs Chromium. Install it, or set ORVELLA_CHROMIUM to the path of its program.");
}

/** Differs whenever something was changed of which the build is made. */
export function stampOfSources() {
  const files = SOURCE_FOLDERS.flatMap((folder) =>
    readdirSync(join(rootDir, folder), { recursive: true, encoding: "utf8" }).map((name) => join(folder, name)),
  ).filter((file) => !/\.(test|bench)\./.test(file));
  const state = ["package-lock.json", ...files.sort()].map((file) => {
    const stat = statSync(join(rootDir, file));
    return stat.isFile() ? `${file} ${stat.size} ${stat.mtimeMs}` : "";
  });
  return createHash("sha256").update(state.join("\n")).digest("hex");
}

/** A whole build leaves here what it was made of. */
export const stampFile = join(distDir, ".built");

export function buildIfStale() {
  if (existsSync(stampFile) && readFileSync(stampFile, "utf8") === stampOfSources()) return;
  console.log("Building…");
  if (!run("npm", ["run", "--silent", "build"])) giveUp("The build failed; the messages above say where.");
}
