import { Worker } from "node:worker_threads";

const MAX_MS = 60_000;

/**
 * Ends this process when it takes too long. In a thread of its own, which is on time however busy this one is, and also
 * when the server has gone.
 */
export function limitOwnTime(): void {
  new Worker(`setTimeout(() => process.kill(process.pid, "SIGKILL"), ${MAX_MS})`, { eval: true }).unref();
}
