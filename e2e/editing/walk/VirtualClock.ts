interface Timer {
  id: number;
  due: number;
  repeatMs?: number;
  run: () => void;
}

const nextLoop = () => new Promise((resolve) => setImmediate(resolve));

/** Stands in for the process's timers and date. Time passes only when everything else has come to rest. */
export class VirtualClock {
  now = Date.UTC(2030, 0, 1);
  private readonly timers = new Map<number, Timer>();
  private lastId = 0;
  private busy = 0;

  /** @returns the function that puts the real clock back. */
  install(): () => void {
    const real = { setTimeout, clearTimeout, setInterval, clearInterval };
    const realNow = [Date.now, performance.now] as const;
    const clear = (id: number) => this.timers.delete(id);
    Object.assign(globalThis, {
      setTimeout: (run: (...args: unknown[]) => void, ms = 0, ...args: unknown[]) => this.after(ms, () => run(...args)),
      setInterval: (run: () => void, ms: number) => this.after(ms, run, ms),
      clearTimeout: clear,
      clearInterval: clear,
    });
    Date.now = performance.now = () => this.now;
    return () => {
      Object.assign(globalThis, real);
      [Date.now, performance.now] = realNow;
    };
  }

  after(ms: number, run: () => void, repeatMs?: number): number {
    const id = ++this.lastId;
    this.timers.set(id, { id, due: this.now + Math.max(0, ms), run, repeatMs });
    return id;
  }

  sleep(ms: number): Promise<void> {
    return new Promise((resolve) => this.after(ms, resolve));
  }

  /** Holds time still during work that runs on the real event loop. */
  async holdFor<Result>(work: Promise<Result>): Promise<Result> {
    this.busy++;
    try {
      return await work;
    } finally {
      this.busy--;
    }
  }

  async runFor(ms: number): Promise<void> {
    const end = this.now + ms;
    for (;;) {
      do await nextLoop();
      while (this.busy > 0);
      let next: Timer | undefined;
      for (const timer of this.timers.values()) if (timer.due <= end && (!next || timer.due < next.due)) next = timer;
      if (!next) break;
      this.now = next.due;
      if (next.repeatMs) next.due += next.repeatMs;
      else this.timers.delete(next.id);
      next.run();
    }
    this.now = end;
  }
}
