import type { Log } from "../Log.ts";

/** Tells whoever serves open connections that somebody may do less than before. */
export class RightsWatch {
  private listener: (userGuid: string) => void = () => {};

  constructor(private readonly log: Log) {}

  listen(listener: (userGuid: string) => void): void {
    this.listener = listener;
  }

  /** Call where a sign-in or a right ends. The listener runs when the transaction around the call is over. */
  noteLoss(userGuid: string): void {
    setImmediate(() => {
      try {
        this.listener(userGuid);
      } catch (error) {
        this.log.error("checking a lost right failed", error);
      }
    });
  }
}
