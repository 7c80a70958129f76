// A page that is closed can finish no write to the database, but it can still write to the local storage. So it leaves
// its state there when the last keys have not reached the disk, and whoever takes the document's lock next stores it.
import type { Disposer } from "../../../../base/index.ts";
import type { CopyState, DataChange } from "./merge.ts";
import type { SetAside } from "./setAside.ts";

export interface LastState {
  state: CopyState;
  /** Tells it from others, so that it is stored once: its removal may reach another page late. */
  leftAt?: number;
  /** Of the stored row that `state` was built on. */
  revision: number;
  /** The `mtime` of a write that was under way, by which its row is known if it has landed. */
  writeTime?: number;
  /** How the data changed since that revision: first by what such a write holds, then by the edits after it. */
  changes: [unwritten: DataChange, unstored: DataChange];
  /** What `state` no longer holds, and such a write sets aside. */
  setAside?: readonly SetAside[];
}

export interface LastStates {
  onPageEnd(listener: () => void): Disposer;
  /** Another page has left a state of this document. */
  onLeft(dbId: string, listener: () => void): Disposer;
  /** Throws when there is no room. */
  set(dbId: string, last: LastState): void;
  get(dbId: string): LastState | undefined;
  remove(dbId: string): void;
}

function keyOf(dbId: string): string {
  return `orv-editor-ot:last:${dbId}`;
}

export const browserLastStates: LastStates = {
  onPageEnd(listener) {
    // A page that is only put aside may go on later.
    const onHide = ({ persisted }: PageTransitionEvent) => persisted || listener();
    addEventListener("pagehide", onHide);
    return () => removeEventListener("pagehide", onHide);
  },
  onLeft(dbId, listener) {
    const onStorage = ({ key, newValue }: StorageEvent) => key === keyOf(dbId) && newValue && listener();
    addEventListener("storage", onStorage);
    return () => removeEventListener("storage", onStorage);
  },
  set: (dbId, last) => localStorage.setItem(keyOf(dbId), JSON.stringify(last)),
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
