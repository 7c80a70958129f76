// Hands addresses and files to the desktop's own programs. No shell is involved, and a path is always absolute, so
// neither can be taken for a command or a switch.
import { spawn } from "node:child_process";
import { dirname, isAbsolute, resolve } from "node:path";
import { Logger } from "../../../base/index.ts";

function start(command: string, ...args: string[]): void {
  // For Windows' explorer a comma ends a path, unless quotes stand around it. Node only puts them where there are blanks.
  const windowsVerbatimArguments = command === "explorer";
  spawn(command, args, { stdio: "ignore", detached: true, windowsVerbatimArguments })
    .on("error", (err) => Logger.error(`failed to start ${command}`, { err }))
    .unref();
}

/** Opens an address or an absolute path with its default program. */
export function openWithSystem(target: string): void {
  if (process.platform === "darwin") start("open", target);
  else if (process.platform === "win32" && isAbsolute(target)) start("explorer", `"${target}"`);
  // It takes no letters that are foreign to the system's language, and an address has none.
  else if (process.platform === "win32") start("rundll32", "url.dll,FileProtocolHandler", target);
  else start("xdg-open", target);
}

/**
 * Opens an address, or a new window, in the person's own instance of a browser, the one on its usual profile: the new one either
 * becomes it, or has it do so, and ends.
 */
export function openWithBrowser(program: string, ...urls: string[]): void {
  start(program, ...urls);
}

export function showInFileManager(path: string): void {
  if (process.platform === "darwin") start("open", "-R", resolve(path));
  else if (process.platform === "win32") start("explorer", `/select,"${resolve(path)}"`);
  else openWithSystem(dirname(resolve(path)));
}
