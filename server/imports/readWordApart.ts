import { fork } from "node:child_process";
import { setPriority } from "node:os";
import { dirname, extname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { DocData } from "../../commons/index.ts";
import { ApiError } from "../http/ApiError.ts";

const MAX_HEAP_MB = 1000;
const MAX_PROCESSES = 2;
/** So that the others' requests go first. */
const LOW_PRIORITY = 10;

export interface WordRequest {
  bytes: Uint8Array;
  title: string;
}

export interface WordPicture {
  bytes: Uint8Array;
  extension: string;
}

export interface WordContent {
  data: DocData;
  pictures: WordPicture[];
}

export type WordAnswer = WordContent | { refusal: { code: number; message: string; extern: string } };

const thisFile = fileURLToPath(import.meta.url);
/** ".ts" in tests and development, where Node needs a loader for it. */
const extension = extname(thisFile);
const loader = extension === ".ts" ? ["--import", "tsx"] : [];

let running = 0;
const waiting: (() => void)[] = [];

/** Reads a Word file in a process of its own, which is ended when it takes too much time or memory. */
export async function readWordApart(request: WordRequest): Promise<WordContent> {
  if (running >= MAX_PROCESSES) await new Promise<void>((resolve) => waiting.push(resolve));
  running++;
  try {
    const answer = await ask(request);
    if (!("refusal" in answer)) return answer;
    const { code, message, extern } = answer.refusal;
    throw new ApiError(code, message, extern);
  } finally {
    running--;
    waiting.shift()?.();
  }
}

function ask(request: WordRequest): Promise<WordAnswer> {
  return new Promise((resolve, reject) => {
    const child = fork(join(dirname(thisFile), `wordProcess${extension}`), [], {
      execArgv: [`--max-old-space-size=${MAX_HEAP_MB}`, ...loader],
      serialization: "advanced",
      stdio: ["ignore", "ignore", "ignore", "ipc"],
    });
    child.once("spawn", () => child.pid && setPriority(child.pid, LOW_PRIORITY));
    child.once("message", (answer: WordAnswer) => resolve(answer));
    child.once("error", reject);
    child.once("close", () => reject(ApiError.invalid("The file takes too much time or memory to be read")));
    child.send(request, (error) => error && reject(error));
  });
}
