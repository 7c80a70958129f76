/** Runs jobs in their order, a fixed number at a time. */
export class ConcurrentExecutor {
  /**
   * @param jobs Consumed from the front.
   * @param rejectIfOneFail Whether `start` rejects with the first failure; otherwise failures are the jobs' own affair.
   */
  constructor(
    private readonly jobs: (() => Promise<unknown>)[],
    private readonly concurrency: number,
    private readonly rejectIfOneFail = false,
  ) {}

  async start(): Promise<void> {
    await Promise.all(Array.from({ length: this.concurrency }, () => this.runLane()));
  }

  private async runLane(): Promise<void> {
    for (let job = this.jobs.shift(); job; job = this.jobs.shift()) {
      try {
        await job();
      } catch (failure) {
        if (this.rejectIfOneFail) throw failure;
      }
    }
  }
}
