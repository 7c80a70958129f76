import type { EventMessageEntity } from "../../../../sdk/index.ts";
import type { MessageId } from "../../../texts/AppMessages.ts";
import type { Text } from "../../../texts/intl.ts";
import { extractNoteTitle } from "../../../store/notes/noteKinds.ts";
import { type SyncStatus, WHOLE_SYNC } from "../../../store/slices/SyncSlice.ts";

/** A line of the sync panel. Its mark is a percentage, the check, or room kept for a percentage to come. */
export type SyncLine =
  | { id: string; text: string; mark: number | "done" | "waiting" }
  | { id: string; text: string; errors: EventMessageEntity[]; divided?: boolean };

export interface WholeSyncState {
  syncing: boolean;
  statuses: ReadonlyMap<string, SyncStatus>;
  currentSyncingKbGuid: string | null;
  personalKbGuid: string;
  groupCount: number;
}

function headingOf({ data: { err } }: EventMessageEntity): MessageId {
  if (err?.code === 600) return "sync.errorSyncAllNetwork";
  if (err?.code === 401) return "error.invalidPassword";
  return err?.extern === "OrvErrorRateLimit" ? "error.tooManyLogins" : "sync.errorSyncAll";
}

/** The details name them all. */
const NAMED_NOTES = 3;

/** Names what could not be sent. */
export function refusedNotes(refusals: ReadonlyMap<string, EventMessageEntity>, text: Text): string {
  const titles = [...refusals.values()]
    .slice(0, NAMED_NOTES)
    .map(({ data: { title = "" } }) => extractNoteTitle({ title }) || text("common.untitled"));
  if (refusals.size > NAMED_NOTES) titles.push("…");
  return text("sync.refusedNotes", { titles: titles.join(", ") });
}

/** What there is to say about the running or last full sync, below its heading. */
export function wholeSyncLines(state: WholeSyncState, text: Text): SyncLine[] {
  const { syncing, statuses, currentSyncingKbGuid, personalKbGuid, groupCount } = state;
  const whole = statuses.get(WHOLE_SYNC);
  const personalError = statuses.get(personalKbGuid)?.error;
  if (whole?.error) return [{ id: "all", text: text(headingOf(whole.error)), errors: [whole.error] }];
  if (groupCount === 0) {
    return personalError ? [{ id: "personal", text: text(headingOf(personalError)), errors: [personalError] }] : [];
  }

  const groupPhase = !!currentSyncingKbGuid && currentSyncingKbGuid !== personalKbGuid;
  const groups = [...statuses].filter(([key]) => key !== WHOLE_SYNC && key !== personalKbGuid);
  const groupsText = (count: number) => text("sync.groups", { count });
  const lines: SyncLine[] = [
    personalError
      ? { id: "personal", text: text("common.personalNotes"), errors: [personalError], divided: true }
      : {
          id: "personal",
          text: text("sync.personalKb"),
          mark: syncing && !groupPhase ? (whole?.progress ?? 0) : "done",
        },
  ];
  if (syncing) {
    return [
      ...lines,
      {
        id: "running",
        text: groupsText(groupCount),
        mark: groupPhase ? (groups.length * 100) / groupCount : "waiting",
      },
    ];
  }

  const errors = groups.flatMap(([, { error }]) => error ?? []);
  if (groupCount > errors.length)
    lines.push({ id: "synced", text: groupsText(groupCount - errors.length), mark: "done" });
  if (errors.length > 0) lines.push({ id: "groups", text: groupsText(errors.length), errors });
  return lines;
}
