import { z } from "zod";
import { Locker } from "../../../base/index.ts";
import type { UserServices } from "../../../sdk/index.ts";

const PinnedNotesKey = "PinnedNotes";

const pinnedNotes = z.array(z.object({ kbGuid: z.string(), docGuid: z.string() }));
export type PinnedNote = z.infer<typeof pinnedNotes>[number];

const changes = new Locker();

/** In the order in which they were pinned. A damaged list reads as empty, so that pinning works again. */
export async function readPinnedNotes(user: UserServices): Promise<PinnedNote[]> {
  const text = await user.settingsApi.get(PinnedNotesKey);
  try {
    return pinnedNotes.parse(JSON.parse(text ?? "[]"));
  } catch {
    return [];
  }
}

export function storePins(user: UserServices, notes: readonly PinnedNote[], isPinned: boolean): Promise<void> {
  return changes.run(async () => {
    const stored = await readPinnedNotes(user);
    const isIn = (list: readonly PinnedNote[], note: PinnedNote) => list.some((each) => each.docGuid === note.docGuid);
    const added = notes.filter((note) => !isIn(stored, note)).map(({ kbGuid, docGuid }) => ({ kbGuid, docGuid }));
    const list = isPinned ? [...stored, ...added] : stored.filter((entry) => !isIn(notes, entry));
    if (list.length !== stored.length) await user.settingsApi.set(PinnedNotesKey, JSON.stringify(list), "sdk", 0);
  });
}
