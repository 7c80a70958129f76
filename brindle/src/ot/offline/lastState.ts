// A page that is closed can finish no write to the database, but it can still write to the local storage. So it leaves
// its state there when the last keys have not reached the disk, and whoever opens the document next stores it.
import type { Disposer } from "../../../../base/index.ts";
import type { CopyState } from "./merge.ts";

export interface LastState {
  state: CopyState;
  /** The revisions of the stored row that `state` includes. On any other, somebody has written since. */
  follows: number[];
}

export interface LastStates {
  /** Asks for the state when the page ends; nothing means that there is none to keep. */
  leaveAtEnd(dbId: string, read: () => LastState | undefined): Disposer;
  get(dbId: string): LastState | undefined;
  remove(dbId: string): void;
}

function keyOf(dbId: string): string {
  return `orv-editor-ot:last:${dbId}`;
}

export const browserLastStates: LastStates = {
  leaveAtEnd(dbId, read) {
    const leave = ({ persisted }: PageTransitionEvent) => {
      // A page that is only put aside may go on later.
      const last = persisted ? undefined : read();
      if (last) localStorage.setItem(keyOf(dbId), JSON.stringify(last));
    };
    addEventListener("pagehide", leave);
    return () => removeEventListener("pagehide", leave);
  },
  get(dbId) {
    try {
      return (JSON.parse(localStorage.getItem(keyOf(dbId)) ?? "null") as LastState | null) ?? undefined;
    } catch {
      // The database holds all but the last keys, and must open all the same.
      return undefined;
    }
  },
  remove: (dbId) => localStorage.removeItem(keyOf(dbId)),
};
