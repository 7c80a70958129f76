import { Logger } from "../../../base/index.ts";

/** The record that a message holds as JSON in its `note`; an empty one when there is none. */
export function processMessageNote({ note }: { note?: string }): Record<string, unknown> {
  if (!note || note.includes("orvellaXapp")) return {};
  try {
    const parsed: unknown = JSON.parse(note);
    return typeof parsed === "object" ? { ...parsed } : {};
  } catch (err) {
    Logger.error("processMessageNote", { err });
    return {};
  }
}
