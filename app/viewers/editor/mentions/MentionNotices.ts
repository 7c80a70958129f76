import { partition } from "es-toolkit";
import { makeAutoObservable, observableRef } from "mobx";

export const COUNTDOWN_SECONDS = 4;

export interface MentionNoticeEntry {
  /** The mention box's id. */
  id: string;
  /** The mention's text. */
  content: string;
  /** The mention box. */
  ele: HTMLElement;
  /** "notice": a message to the member is pending. "add": the name is no member's yet. */
  type: "notice" | "add";
  seconds: number;
}

/** The mentions of one view that wait: for the user to add a member, or for the seconds in which to cancel a message. */
export class MentionNotices {
  entries: readonly MentionNoticeEntry[] = [];
  private timer: ReturnType<typeof setInterval> | undefined;

  /** @param notify Gets the boxes whose countdowns end on the same tick. */
  constructor(private readonly notify: (boxIds: string[]) => void) {
    makeAutoObservable<this, "timer" | "notify">(
      this,
      { entries: observableRef, timer: false, notify: false },
      { autoBind: true },
    );
  }

  /** It replaces the entry of the same box. */
  queue(entry: Omit<MentionNoticeEntry, "seconds">): void {
    this.setEntries([...this.entries.filter(({ id }) => id !== entry.id), { ...entry, seconds: COUNTDOWN_SECONDS }]);
  }

  drop(boxId: string): void {
    this.setEntries(this.entries.filter(({ id }) => id !== boxId));
  }

  clear(): void {
    this.setEntries([]);
  }

  /** Ends all countdowns. @returns Their boxes. */
  takePending(): string[] {
    const [pending, questions] = partition(this.entries, ({ type }) => type === "notice");
    this.setEntries(questions);
    return pending.map(({ id }) => id);
  }

  private tick(): void {
    const isDue = ({ type, seconds }: MentionNoticeEntry) => type === "notice" && seconds < 2;
    const [due, waiting] = partition(this.entries, isDue);
    this.setEntries(waiting.map((entry) => (entry.type === "add" ? entry : { ...entry, seconds: entry.seconds - 1 })));
    if (due.length > 0) this.notify(due.map(({ id }) => id));
  }

  private setEntries(entries: readonly MentionNoticeEntry[]): void {
    this.entries = entries;
    if (entries.some(({ type }) => type === "notice")) {
      this.timer ??= setInterval(() => this.tick(), 1000);
    } else {
      clearInterval(this.timer);
      this.timer = undefined;
    }
  }
}
