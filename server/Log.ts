import { explainFault } from "./store/explainFault.ts";

/** The server's output. Tokens, passwords and request addresses, which may hold tokens, never go here. */
export interface Log {
  info(line: string): void;
  error(what: string, error: unknown): void;
}

export const outputLog: Log = {
  info: (line) => void process.stdout.write(`${now()} ${line}\n`),
  error(what, error) {
    const details = explainFault(error) ?? (error instanceof Error ? error.stack : String(error));
    process.stderr.write(`${now()} ${what}: ${details}\n`);
  },
};

function now(): string {
  return new Date().toISOString();
}
