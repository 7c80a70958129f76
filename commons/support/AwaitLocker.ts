/** A lock for asynchronous work. Waiters are served in order; a released lock passes on without being free. */
export class AwaitLocker {
  private held = false;
  private readonly waiters: (() => void)[] = [];

  get acquired(): boolean {
    return this.held;
  }

  /** Without a time-out, or with 0, it waits for as long as it takes. */
  acquireAsync(timeoutMs = 0): Promise<void> {
    if (this.tryAcquire()) return Promise.resolve();
    return new Promise((resolve, reject) => {
      const giveUp = () => {
        this.waiters.splice(this.waiters.indexOf(waiter), 1);
        reject(new Error(`lock timeout: ${timeoutMs}, waiting resolves: ${this.waiters.length}`));
      };
      const timer = timeoutMs > 0 ? setTimeout(giveUp, timeoutMs) : undefined;
      const waiter = () => {
        clearTimeout(timer);
        resolve();
      };
      this.waiters.push(waiter);
    });
  }

  tryAcquire(): boolean {
    if (this.held) return false;
    this.held = true;
    return true;
  }

  release(): void {
    if (!this.held) throw new Error("Cannot release an unacquired lock");
    const next = this.waiters.shift();
    if (next) next();
    else this.held = false;
  }

  debug(): { waitingCount: number } {
    console.debug(`waiting resolves: ${this.waiters.length}`);
    return { waitingCount: this.waiters.length };
  }
}
