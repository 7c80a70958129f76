import { fork } from "node:child_process";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { LOCAL_SERVER_PORT } from "../bridge/addresses.ts";
import type { FileLog } from "./FileLog.ts";
import { findFreePort } from "./findFreePort.ts";
import { buildDir } from "./paths.ts";

const RESTART_DELAY_MS = 2000;

/** The usual port if it is free, else one of the hundred below it. */
export async function chooseAccountServerPort(): Promise<number> {
  const usual = await findFreePort(LOCAL_SERVER_PORT, LOCAL_SERVER_PORT + 1);
  return usual ?? (await findFreePort(LOCAL_SERVER_PORT - 100, LOCAL_SERVER_PORT)) ?? LOCAL_SERVER_PORT;
}

/**
 * Runs the local server as a child that ends with this process, and starts it again when it dies.
 * Resolves to whether it has come up: the application also works without it.
 */
export function startAccountServer(userDataDir: string, port: number, log: FileLog): Promise<boolean> {
  const args = ["--port", String(port), "--data", join(userDataDir, "server"), "--only-here"];
  const child = fork(join(buildDir, "server", "main.js"), args, { stdio: ["ignore", "pipe", "inherit", "ipc"] });
  return new Promise((resolve) => {
    if (child.stdout) {
      // Verification codes are printed there, so the person has to see the server's output.
      createInterface(child.stdout).on("line", (line) => {
        if (line.startsWith("listening on ")) resolve(true);
        else console.log(line);
      });
    }
    child.on("error", (error) => log.error("account server error: ", error));
    child.once("close", (code, signal) => {
      log.error(`account server ended: ${signal ?? code}`);
      setTimeout(() => void startAccountServer(userDataDir, port, log), RESTART_DELAY_MS);
      resolve(false);
    });
  });
}
