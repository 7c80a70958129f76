import { type MessageData, OrvSdkError } from "../../sdk/index.ts";

const SILENCE_MS = 600_000;

type Send = (action: string, data: MessageData) => Promise<void>;

/**
 * Sends the progress notices of one kind of sync. When they stop coming it sends the end notice itself, with an error,
 * so that no page shows a running sync for ever. The sync goes on, and its own end notice follows.
 */
export class Watchdog {
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** @param subjectOf Picks from the last notice what the end notice has to repeat. */
  constructor(
    private readonly send: Send,
    private readonly endAction: string,
    private readonly errorText: string,
    private readonly subjectOf: (last: MessageData) => MessageData = () => ({}),
  ) {}

  async notify(action: string, data: MessageData = {}): Promise<void> {
    clearTimeout(this.timer);
    if (action !== this.endAction) this.timer = setTimeout(() => this.giveUp(data), SILENCE_MS);
    await this.send(action, data);
  }

  private giveUp(last: MessageData): void {
    const err = OrvSdkError.internal(this.errorText).result();
    this.send(this.endAction, { ...this.subjectOf(last), err }).catch(() => {
      // The user has signed out, so no page waits for the notice.
    });
  }
}
