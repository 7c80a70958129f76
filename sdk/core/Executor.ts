import { BaseInjectClass } from "./BaseInjectClass.ts";
import type { Container } from "./Container.ts";
import { OrvSdkError } from "./OrvSdkError.ts";
import { SYNCING_KEY } from "./syncFlags.ts";

const IDLE_MS = 5000;
const MAX_BACK_OFF_MS = 600_000;
const LOG_CLASS = { class: "Executor" };

/** Work for the executor. Times are in ms. */
export interface Task {
  /** At most one task of an id is pending. */
  taskId: string;
  name: string;
  delay: number;
  /** How many failed runs are allowed; 0 for any number. */
  maxTries: number;
  runnable: (task: QueuedTask) => Promise<unknown>;
  /** The pause between a successful run and the next one; without it the task runs once. */
  period?: number | ((task: QueuedTask) => number);
  /** Pages can tell whether a "sync" task is running. */
  type: "sync" | "worker";
}

export interface QueuedTask extends Task {
  executeAt: number;
  /** Failed runs since the task was added; a success doesn't reset it. */
  errorCount: number;
  /** Successful runs since the task was added. */
  doCount: number;
}

/**
 * Runs a user's tasks when they are due, until that user is no longer signed in. None waits for another, except one of the
 * same id: the sync of a group takes as long as others make it by what they put in, and one's own changes must not wait for
 * that.
 */
export class Executor extends BaseInjectClass {
  private readonly logger = this.container.get("common.logger");
  private readonly flags = this.context.getAccountSettings();
  private readonly pending = new Map<string, QueuedTask>();
  /** By their ids. */
  private readonly running = new Set<string>();
  private runningSyncs = 0;
  private wake: (() => void) | undefined;

  constructor(container: Container) {
    super(container);
    void this.loop();
  }

  /** Replaces a pending task of the same id. */
  addTask(task: Task): QueuedTask {
    const queued = { ...task, executeAt: Date.now() + task.delay, errorCount: 0, doCount: 0 };
    this.pending.set(task.taskId, queued);
    this.logger.debug(`add task, ${describe(task)}`, LOG_CLASS);
    this.wake?.();
    return queued;
  }

  removeTask(taskId: string): QueuedTask | undefined {
    const task = this.pending.get(taskId);
    this.pending.delete(taskId);
    if (task) this.logger.debug(`remote task: ${taskId}, ${describe(task)}`, LOG_CLASS);
    return task;
  }

  getTask(taskId: string): QueuedTask | undefined {
    const task = this.pending.get(taskId);
    if (task) this.logger.debug(`get task: ${taskId}, ${describe(task)}`, LOG_CLASS);
    return task;
  }

  private async loop(): Promise<void> {
    while (this.mayContinue()) {
      const next = this.earliest();
      const waitMs = next ? next.executeAt - Date.now() : IDLE_MS;
      if (next && waitMs <= 0) {
        void this.run(next);
        continue;
      }
      const start = Date.now();
      await this.idle(Math.min(waitMs, IDLE_MS));
      const setBackMs = start - Date.now();
      // Else a clock that is put right would put the next sync off by hours.
      if (setBackMs > 0) for (const task of this.pending.values()) task.executeAt -= setBackMs;
    }
  }

  private earliest(): QueuedTask | undefined {
    let earliest: QueuedTask | undefined;
    for (const task of this.pending.values()) {
      if (this.running.has(task.taskId)) continue;
      if (!earliest || task.executeAt < earliest.executeAt) earliest = task;
    }
    return earliest;
  }

  private idle(waitMs: number): Promise<void> {
    this.logger.debug(`no task, wait ${waitMs / 1000} seconds`, LOG_CLASS);
    return new Promise((resolve) => {
      const timer = setTimeout(() => this.wake?.(), waitMs);
      this.wake = () => {
        this.wake = undefined;
        clearTimeout(timer);
        resolve();
      };
    });
  }

  private mayContinue(): boolean {
    try {
      this.checkAccount();
    } catch {
      this.logger.warn("stop executor, account not match", LOG_CLASS);
      return false;
    }
    this.logger.debug("continue executor", LOG_CLASS);
    return true;
  }

  private async run(task: QueuedTask): Promise<void> {
    this.pending.delete(task.taskId);
    this.running.add(task.taskId);
    try {
      if (task.type === "worker") await this.execute(task);
      else await this.executeAsSync(task);
    } catch (failure) {
      if (!OrvSdkError.isAccountNotMatchError(failure) && !OrvSdkError.isPasswordError(failure)) {
        this.retry(task, failure);
      }
    }
    this.running.delete(task.taskId);
    this.wake?.();
  }

  private async executeAsSync(task: QueuedTask): Promise<void> {
    this.runningSyncs += 1;
    try {
      await this.flags.saveSettings(SYNCING_KEY, "true", "sdk", 0);
      await this.execute(task);
    } finally {
      this.runningSyncs -= 1;
      if (this.runningSyncs === 0) await this.flags.delSettings(SYNCING_KEY);
    }
  }

  private async execute(task: QueuedTask): Promise<void> {
    this.logger.debug(`start to execute task, ${describe(task)}`, LOG_CLASS);
    await task.runnable(task);
    this.logger.debug(`succeed to execute task, ${describe(task)}`, LOG_CLASS);
    if (!task.period || this.pending.has(task.taskId)) return;
    task.doCount += 1;
    this.queue(task, typeof task.period === "number" ? task.period : task.period(task));
    const due = new Date(task.executeAt).toLocaleString();
    this.logger.debug(`readd period task: ${task.taskId}, will execute at ${due}`, LOG_CLASS);
  }

  private retry(task: QueuedTask, err: unknown): void {
    task.errorCount += 1;
    const tries = `${describe(task)}, errorCount: ${task.errorCount}, maxTires: ${task.maxTries}`;
    if (task.maxTries === 0 || task.errorCount < task.maxTries) {
      this.queue(task, Math.min(1000 * task.errorCount ** 2, MAX_BACK_OFF_MS));
      this.logger.warn(`readd task, ${tries}`, LOG_CLASS);
    } else {
      this.logger.error(`ignore readd task, ${tries}`, LOG_CLASS);
    }
    this.logger.error(`failed to execute task, ${describe(task)}, tries: ${task.errorCount}`, { ...LOG_CLASS, err });
  }

  /** Puts the task at the end of the order, in place of a pending one of its id. */
  private queue(task: QueuedTask, delayMs: number): void {
    task.executeAt = Date.now() + delayMs;
    this.pending.delete(task.taskId);
    this.pending.set(task.taskId, task);
  }
}

function describe({ taskId, name }: Task): string {
  return `id: ${taskId}, name: ${name}`;
}
