import { createServer } from "node:http";
import { range } from "es-toolkit";
import { listenOnFreePort } from "../start/listenOnFreePort.ts";
import type { MainContext } from "../start/MainContext.ts";
import { buildDir } from "../start/paths.ts";
import { answerPageRequest, type NotePages } from "./answerPageRequest.ts";

const FIRST_PORT = 31579;
const PORT_COUNT = 1000;
const RELAUNCH_SWITCH = "--relaunch-count";
const MAX_LAUNCHES = 3;

function readRelaunchCount(args: string[]): number {
  const value = args.findLast((arg) => arg.startsWith(`${RELAUNCH_SWITCH}=`))?.slice(RELAUNCH_SWITCH.length + 1);
  return Number.parseInt(value ?? "", 10) || 0;
}

export function nextRelaunchArgs(args: string[]): string[] {
  return [
    ...args.filter((arg) => !arg.startsWith(RELAUNCH_SWITCH)),
    `${RELAUNCH_SWITCH}=${readRelaunchCount(args) + 1}`,
  ];
}

/** Starts the page server and gives its port, or -1 when this process is on its way out. */
export async function startLocalServer({ shell, log }: MainContext, notes: NotePages): Promise<number> {
  const args = process.argv.slice(1);
  const count = readRelaunchCount(args);
  console.log(`launch count ${count}`);
  if (count >= MAX_LAUNCHES) {
    log.error("relaunch count is > 3, app exit");
    shell.exit();
    return -1;
  }

  const source = { buildDir, log, ...notes };
  const server = createServer((request, response) => void answerPageRequest(request, response, source));
  const report = (error: NodeJS.ErrnoException) => log.error(`local server error: ${error.code} ${String(error)}`);
  try {
    const port = await listenOnFreePort(server, range(FIRST_PORT, FIRST_PORT + PORT_COUNT));
    console.log(`found free port: ${port}`);
    server.on("close", () => log.error("local server is close")).on("error", report);
    return port;
  } catch (cause) {
    const error = cause as NodeJS.ErrnoException;
    report(error);
    const isTaken = error.code === "EADDRINUSE";
    if (isTaken) log.error("address in use");
    shell.exit(isTaken ? nextRelaunchArgs(args) : undefined);
    return -1;
  }
}
