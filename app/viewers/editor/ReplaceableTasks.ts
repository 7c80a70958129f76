import { Logger } from "../../../base/index.ts";

const DEFAULT_INTERVAL_MS = 1000;

export interface ReplaceableTask {
  key: string;
  /** Milliseconds since 1970. */
  executeAfter: number;
  /** In place of the queue's executor. */
  execute?: () => Promise<void>;
}

/** Delayed tasks of which only the latest of each key runs. They run one at a time, in the order they were added. */
export class ReplaceableTasks<Task extends ReplaceableTask> {
  private readonly tasks = new Map<string, Task>();

  constructor(private readonly executor: (task: Task) => Promise<void>) {}

  addTask(task: Task): void {
    this.tasks.delete(task.key);
    this.tasks.set(task.key, task);
  }

  hasTask(key: string): boolean {
    return this.tasks.has(key);
  }

  /** Polls for the life of the page. The pauses are in ms: after a poll that ran a task, and after one that ran none. */
  start({ busyInterval, idleInterval }: { busyInterval?: number; idleInterval?: number } = {}): void {
    const pollAfter = (ms: number | undefined) => setTimeout(() => void poll(), ms || DEFAULT_INTERVAL_MS);
    const poll = async () => {
      pollAfter((await this.runDue()) ? busyInterval : idleInterval);
    };
    pollAfter(busyInterval);
  }

  /** @param now A later time brings later tasks forward. @returns Whether there were any. */
  async runDue(now?: number): Promise<boolean> {
    let hasRun = false;
    for (let task = this.peekOne(now); task; task = this.peekOne(now)) {
      hasRun = true;
      await this.executeTask(task).catch((err: unknown) => Logger.error("a delayed task failed", { err }));
    }
    return hasRun;
  }

  /** Takes the first task that is due out of the queue. */
  peekOne(now = Date.now()): Task | undefined {
    const task = [...this.tasks.values()].find(({ executeAfter }) => executeAfter <= now);
    if (task) this.tasks.delete(task.key);
    return task;
  }

  async executeTask(task: Task): Promise<void> {
    await (task.execute ? task.execute() : this.executor(task));
  }
}
