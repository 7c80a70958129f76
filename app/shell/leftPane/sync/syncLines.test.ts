import { expect, test } from "vitest";
import type { EventMessageEntity } from "../../../../sdk/index.ts";
import { formatText } from "../../../texts/intl.ts";
import type { SyncStatus } from "../../../store/slices/SyncSlice.ts";
import { type WholeSyncState, wholeSyncLines } from "./syncLines.ts";

const done = { progress: 100 };
const failed = (code = 500, extern = "") => ({ error: { data: { err: { code, extern } } } as EventMessageEntity });

test.each<{ name: string; statuses: Record<string, SyncStatus>; state?: Partial<WholeSyncState>; lines: string[] }>([
  { name: "a user without groups", statuses: { "": done, me: done }, state: { groupCount: 0 }, lines: [] },
  {
    name: "whose base fails",
    statuses: { me: failed() },
    state: { groupCount: 0 },
    lines: ["Failed to sync: 1 failed"],
  },
  { name: "no network", statuses: { "": failed(600), me: done }, lines: ["Network error: 1 failed"] },
  {
    name: "the rate limit",
    statuses: { "": failed(429, "OrvErrorRateLimit") },
    lines: ["Too many login attempts: 1 failed"],
  },
  {
    name: "the personal base's turn",
    statuses: { "": { progress: 70 } },
    state: { syncing: true, currentSyncingKbGuid: "me" },
    lines: ["Personal notes: 70", "5 groups: waiting"],
  },
  {
    name: "the second group's turn",
    statuses: { "": done, me: done, a: done },
    state: { syncing: true, currentSyncingKbGuid: "b" },
    lines: ["Personal notes: done", "5 groups: 20"],
  },
  {
    name: "an end with failures",
    statuses: { "": done, me: failed(), a: failed(), b: done, c: failed() },
    lines: ["Personal Notes: 1 failed", "3 groups: done", "2 groups: 2 failed"],
  },
])("$name", ({ statuses, state, lines }) => {
  const idle = { syncing: false, currentSyncingKbGuid: null, personalKbGuid: "me", groupCount: 5 };
  const shown = wholeSyncLines({ ...idle, statuses: new Map(Object.entries(statuses)), ...state }, formatText);
  expect(shown.map((line) => `${line.text}: ${"mark" in line ? line.mark : `${line.errors.length} failed`}`)).toEqual(
    lines,
  );
});
