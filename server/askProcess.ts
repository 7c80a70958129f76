import { fork } from "node:child_process";
import { setPriority } from "node:os";
import { dirname, extname, join } from "node:path";
import { fileURLToPath } from "node:url";

const MAX_HEAP_MB = 1000;
const MAX_PROCESSES = 2;
/** So that the others' requests go first. */
const LOW_PRIORITY = 10;

let running = 0;
const waiting: (() => void)[] = [];

/**
 * Has one question answered by a process of its own, where it holds up nobody and may take only so much memory.
 * @param caller The `import.meta.url` of a module beside the program.
 * @returns Nothing when the process ended without an answer.
 */
export async function askProcess<Answer>(
  caller: string,
  program: string,
  question: string | object,
): Promise<Answer | undefined> {
  if (running >= MAX_PROCESSES) await new Promise<void>((resolve) => waiting.push(resolve));
  running++;
  try {
    return await ask<Answer>(fileURLToPath(caller), program, question);
  } finally {
    running--;
    waiting.shift()?.();
  }
}

function ask<Answer>(caller: string, program: string, question: string | object): Promise<Answer | undefined> {
  /** ".ts" in tests and development, where Node needs a loader for it. */
  const extension = extname(caller);
  const loader = extension === ".ts" ? ["--import", "tsx"] : [];
  return new Promise((resolve, reject) => {
    const child = fork(join(dirname(caller), program + extension), [], {
      execArgv: [`--max-old-space-size=${MAX_HEAP_MB}`, ...loader],
      serialization: "advanced",
      stdio: ["ignore", "ignore", "ignore", "ipc"],
    });
    child.once("spawn", () => child.pid && setPriority(child.pid, LOW_PRIORITY));
    child.once("message", (answer) => resolve(answer as Answer));
    child.once("error", reject);
    child.once("close", () => resolve(undefined));
    child.send(question, (error) => error && reject(error));
  });
}
