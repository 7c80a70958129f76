import { type ChildProcess, fork } from "node:child_process";
import { createServer, type Socket } from "node:net";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { range } from "es-toolkit";
import { LOCAL_SERVER_PORT } from "../bridge/addresses.ts";
import type { FileLog } from "./FileLog.ts";
import { listenOnFreePort } from "./listenOnFreePort.ts";
import { buildDir } from "./paths.ts";

const RESTART_DELAY_MS = 2000;
/** What could not start may need its person to make room on the disk, for example. */
const LONGEST_DELAY_MS = 60_000;

/**
 * The local server: a child that ends with this process, and is started again when it dies. The port is held here, for as
 * long as this process runs, and each connection handed on to the child. So while one is started again, nobody else's
 * server can take the port and answer our windows.
 */
export class AccountServer {
  // Without `noDelay`, the end of a large answer would wait for 40 ms.
  private readonly door = createServer({ pauseOnConnect: true, noDelay: true }, (socket) => this.handOn(socket));
  /** Once it can answer. */
  private child: ChildProcess | undefined;
  /** By number, until the child says that it has them. */
  private readonly onTheirWay = new Map<number, Socket>();
  private count = 0;

  constructor(
    private readonly userDataDir: string,
    private readonly log: FileLog,
  ) {}

  /** Takes the usual port if it is free, else one of the hundred below it, else any, and gives it. */
  takePort(): Promise<number> {
    return listenOnFreePort(this.door, [LOCAL_SERVER_PORT, ...range(LOCAL_SERVER_PORT - 100, LOCAL_SERVER_PORT), 0]);
  }

  /** Resolves to whether the server has come up: the application also works without it. */
  start(port: number, delayMs = RESTART_DELAY_MS): Promise<boolean> {
    const args = ["--port", String(port), "--data", join(this.userDataDir, "server"), "--only-here", "--handed-on"];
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
          this.child = child;
          resolve(true);
        });
      }
      child.on("message", (id: number) => this.letGo(id));
      child.on("error", (error) => this.log.error("account server error: ", error));
      child.once("close", (code, signal) => {
        this.child = undefined;
        for (const id of this.onTheirWay.keys()) this.letGo(id);
        this.log.error(`account server ended: ${signal ?? code} ${complaint}`);
        setTimeout(() => void this.start(port, nextDelayMs), delayMs);
        resolve(false);
      });
    });
  }

  private handOn(socket: Socket): void {
    // To a page that is a network failure, after which it tries again.
    if (!this.child?.connected) return void socket.destroy();
    const id = ++this.count;
    this.onTheirWay.set(id, socket);
    // Left to close it by itself, Node forgets one that the child has not taken at its end, and the page waits for good.
    this.child.send(id, socket, { keepOpen: true });
  }

  private letGo(id: number): void {
    this.onTheirWay.get(id)?.destroy();
    this.onTheirWay.delete(id);
  }
}
