import { createHash } from "node:crypto";
import { mkdirSync, renameSync, rmSync } from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** The system cuts a longer one off without a word, and two folders could then share it. */
const LONGEST_SOCKET_PATH = 100;

function socketPathOf(userDataDir: string): string {
  const name = `orvella-${createHash("sha256").update(userDataDir).digest("hex")}`;
  if (process.platform === "win32") return `\\\\.\\pipe\\${name}`;
  const path = join(userDataDir, "instance.sock");
  return Buffer.byteLength(path) > LONGEST_SOCKET_PATH ? join(tmpdir(), name.slice(0, 40)) : path;
}

function knock(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path, () => socket.end(() => resolve(true)));
    socket.on("error", () => resolve(false));
  });
}

/** Has the instance that runs on this folder show its window, and gives whether there is one. */
export function callRunningInstance(userDataDir: string): Promise<boolean> {
  return knock(socketPathOf(userDataDir));
}

/**
 * Removes a socket that the last run has left over. Of several instances that start now only one can move it out of the
 * way, so that none deletes the socket that another has opened meanwhile.
 */
async function clear(path: string): Promise<void> {
  const moved = `${path}.${process.pid}`;
  try {
    renameSync(path, moved);
  } catch {
    // Another one has done so.
    return;
  }
  if (await knock(moved)) renameSync(moved, path);
  else rmSync(moved, { recursive: true, force: true });
}

/** The instance that listens on the user-data folder's socket is the one that runs. A second one knocks and gets false. */
export async function takeInstanceLock(userDataDir: string, onKnock: () => void): Promise<boolean> {
  const path = socketPathOf(userDataDir);
  mkdirSync(userDataDir, { recursive: true, mode: 0o700 });
  const listen = () =>
    new Promise<boolean>((resolve, reject) => {
      createServer((socket) => {
        socket.destroy();
        onKnock();
      })
        .on("error", (error: NodeJS.ErrnoException) => (error.code === "EADDRINUSE" ? resolve(false) : reject(error)))
        .listen(path, () => resolve(true));
    });
  if (await listen()) return true;
  if (await knock(path)) return false;
  await clear(path);
  if (await listen()) return true;
  await knock(path);
  return false;
}
