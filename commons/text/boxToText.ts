import type { TextAttributes } from "../doc/DocData.ts";

/** With the whole date: "tomorrow" would be wrong the day after. */
function formatDueDate({ date, time }: TextAttributes): string {
  const due = new Date(typeof date === "number" ? date : Number.NaN);
  if (Number.isNaN(due.getTime())) return "";
  return due.toLocaleString([], { dateStyle: "medium", timeStyle: time ? "short" : undefined });
}

/** None behind "(", a quotation mark or a dash, and none in Chinese and Japanese. */
const ENDS_WITH_WORD = /[^\s\p{Ps}\p{Pi}\p{Pd}/"'\u2e80-\u9fff\uff00-\uff60]$/u;

/** The blank that a due date needs behind a word, where no clock stands between the two. */
export function getGapBefore(box: TextAttributes, before: string | null | undefined): string {
  return box.type === "calendar" && ENDS_WITH_WORD.test(before ?? "") ? " " : "";
}

/** What a box says where there is only text, in the language and time zone of whoever reads it here. */
export function boxToText(box: TextAttributes): string {
  if (box.type === "calendar") return formatDueDate(box);
  const text = [box.text, box.tex, box.name, box.fileName].find((field) => typeof field === "string" && field);
  return typeof text === "string" ? text : "";
}
