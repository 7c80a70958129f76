import { uniqBy } from "es-toolkit";
import { blockBoxes, documentBlocks } from "../search/documentLines.ts";

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
/** How long before the due date each reminder comes, by the names under which documents hold them. */
const LEADS_MS = new Map<unknown, number>([
  ["on-time", 0],
  ["5minutes", 5 * MINUTE_MS],
  ["15minutes", 15 * MINUTE_MS],
  ["30minutes", 30 * MINUTE_MS],
  ["1hour", HOUR_MS],
  ["2hours", 2 * HOUR_MS],
  ["1day", DAY_MS],
  ["2days", 2 * DAY_MS],
  ["1week", 7 * DAY_MS],
  ["no-time-1day", DAY_MS],
  ["no-time-2days", 2 * DAY_MS],
  ["no-time-1week", 7 * DAY_MS],
]);
/** For days without a time, where the date was set. */
const MORNING_MS = 9 * HOUR_MS;
/** In minutes. */
const MAX_UTC_OFFSET = 14 * 60;
/** In one note, the latest. */
const MAX_REMINDERS = 1000;
const BOX_ID = /^[\w-]{1,64}$/;

export interface Reminder {
  /** The due date's. */
  boxId: string;
  /** When it is to come, in ms since 1970. */
  moment: number;
  /** The one with the due date. */
  block: Record<string, unknown>;
  /** The guids or sign-in ids of the people whom the line mentions. */
  mentioned: string[];
}

/** The reminders of a co-edited note's document. A task that is done needs none, and a line one at a time. */
export function findReminders(document: unknown): Reminder[] {
  const blocks = documentBlocks(document).filter(({ checkbox }) => checkbox !== "checked");
  const reminders = blocks.flatMap((block) => {
    const boxes = blockBoxes(block);
    if (boxes.length === 0) return [];
    const mentioned = boxes.flatMap(({ type, mentionId }) =>
      type === "mention" && typeof mentionId === "string" ? mentionId : [],
    );
    const found = boxes.flatMap((box) => {
      const { type, id: boxId } = box;
      const moment = type === "calendar" ? momentOf(box) : NaN;
      if (!(moment > 0) || typeof boxId !== "string" || !BOX_ID.test(boxId)) return [];
      return { boxId, moment, block, mentioned };
    });
    return uniqBy(found, ({ moment }) => moment);
  });
  const latest = reminders.sort((a, b) => b.moment - a.moment).slice(0, MAX_REMINDERS);
  // Nobody can multiply a date that somebody else has set.
  return uniqBy(latest, ({ boxId }) => boxId);
}

/** NaN for no reminder. */
function momentOf({ date, time, reminder, utcOffset, created, modified }: Record<string, unknown>): number {
  const lead = LEADS_MS.get(reminder);
  if (typeof date !== "number" || lead === undefined) return NaN;
  const due = time ? new Date(date).getTime() : morningOf(new Date(date), utcOffset);
  const early = due - lead;
  const isTooLate = [created, modified].some((moment) => typeof moment === "number" && moment > early);
  return isTooLate ? due : early;
}

function morningOf(day: Date, utcOffset: unknown): number {
  // Older clients don't say where the date was set. A server on one's own computer has the same zone.
  const isKnown = typeof utcOffset === "number" && Math.abs(utcOffset) <= MAX_UTC_OFFSET;
  const offsetMs = (isKnown ? utcOffset : -day.getTimezoneOffset()) * MINUTE_MS;
  const localMs = day.getTime() + offsetMs;
  return localMs - (localMs % DAY_MS) + MORNING_MS - offsetMs;
}
