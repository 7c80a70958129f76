// Hands addresses and files to the desktop's own programs. No shell is involved, and a path is always absolute, so
// neither can be taken for a command or a switch.
import { spawn } from "node:child_process";
import { dirname, resolve } from "node:path";
import { Logger } from "../../../base/index.ts";

function start(command: string, ...args: string[]): void {
  spawn(command, args, { stdio: "ignore", detached: true })
    .on("error", (err) => Logger.error(`failed to start ${command}`, { err }))
    .unref();
}

/** Opens an address or an absolute path with its default program. */
export function openWithSystem(target: string): void {
  if (process.platform === "darwin") start("open", target);
  else if (process.platform === "win32") start("rundll32", "url.dll,FileProtocolHandler", target);
  else start("xdg-open", target);
}

export function showInFileManager(path: string): void {
  if (process.platform === "darwin") start("open", "-R", resolve(path));
  else if (process.platform === "win32") start("explorer", "/select,", resolve(path));
  else openWithSystem(dirname(resolve(path)));
}
