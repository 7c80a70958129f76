import { spawn } from "node:child_process";

let command: [program: string, args: string[]] | undefined;

function run(): void {
  if (command) spawn(...command, { stdio: "ignore", detached: true }).unref();
}

/** The same for every shell whose main process is Node's. */
export function runOnExit(program: string, args: string[]): void {
  if (!command) process.once("exit", run);
  command = [program, args];
}
