import { fork } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { LOCAL_SERVER_PORT } from "../bridge/addresses.ts";
import type { FileLog } from "./FileLog.ts";
import { findFreePort } from "./findFreePort.ts";
import { buildDir } from "./paths.ts";

const RESTART_DELAY_MS = 2000;
/** What could not start may need its person to make room on the disk, for example. */
const LONGEST_DELAY_MS = 60_000;

/** The usual port if it is free, else one of the hundred below it. */
export async function chooseAccountServerPort(): Promise<number> {
  const usual = await findFreePort(LOCAL_SERVER_PORT, LOCAL_SERVER_PORT + 1);
  return usual ?? (await findFreePort(LOCAL_SERVER_PORT - 100, LOCAL_SERVER_PORT)) ?? LOCAL_SERVER_PORT;
}

/**
 * Runs the local server as a child that ends with this process, and starts it again when it dies.
 * Resolves to whether it has come up: the application also works without it.
 */
export function startAccountServer(
  userDataDir: string,
  port: number,
  log: FileLog,
  delayMs = RESTART_DELAY_MS,
): Promise<boolean> {
  const args = ["--port", String(port), "--data", join(userDataDir, "server"), "--only-here"];
  const child = fork(join(buildDir, "server", "main.js"), args, { stdio: ["ignore", "pipe", "pipe", "ipc"] });
  let nextDelayMs = Math.min(delayMs * 2, LONGEST_DELAY_MS);
  let complaint = "";
  return new Promise((resolve) => {
    if (child.stderr) {
      createInterface(child.stderr).on("line", (line) => {
        complaint = line;
        console.error(line);
      });
    }
    if (child.stdout) {
      // Verification codes are printed there, so the person has to see the server's output.
      createInterface(child.stdout).on("line", (line) => {
        if (!line.includes(" listening on ")) return console.log(line);
        nextDelayMs = RESTART_DELAY_MS;
        resolve(true);
      });
    }
    child.on("error", (error) => log.error("account server error: ", error));
    child.once("close", (code, signal) => {
      log.error(`account server ended: ${signal ?? code} ${complaint}`);
      setTimeout(() => void startAccountServer(userDataDir, port, log, nextDelayMs), delayMs);
      resolve(false);
    });
  });
}
