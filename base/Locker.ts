/** A lock that its holder keeps across waits. Callers get it in the order in which they asked. */
export class Locker {
  private held = false;
  private readonly waiting: (() => void)[] = [];

  acquired(): boolean {
    return this.held;
  }

  tryAcquire(): boolean {
    if (this.held) return false;
    this.held = true;
    return true;
  }

  /** Without a positive time-out the caller waits as long as it takes. One that timed out must not release. */
  acquireAsync(timeoutMs = 0): Promise<void> {
    if (this.tryAcquire()) return Promise.resolve();
    return new Promise((resolve, reject) => {
      const giveUp = () => {
        this.waiting.splice(this.waiting.indexOf(handOver), 1);
        reject(new Error(`lock timeout: ${timeoutMs}, waiting resolves: ${this.waiting.length}`));
      };
      const timer = timeoutMs > 0 ? setTimeout(giveUp, timeoutMs) : undefined;
      const handOver = () => {
        clearTimeout(timer);
        resolve();
      };
      this.waiting.push(handOver);
    });
  }

  /** The lock passes straight to the oldest waiting caller, so nobody can slip in between. */
  release(): void {
    if (!this.held) throw new Error("Cannot release an unacquired lock");
    const next = this.waiting.shift();
    if (next) next();
    else this.held = false;
  }

  /** Runs the task under the lock. */
  async run<T>(task: () => T | Promise<T>): Promise<T> {
    await this.acquireAsync();
    try {
      return await task();
    } finally {
      this.release();
    }
  }

  debug(): { waitingCount: number } {
    console.log(`waiting resolves: ${this.waiting.length}`);
    return { waitingCount: this.waiting.length };
  }
}
