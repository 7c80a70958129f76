import type { TextAttributes } from "../doc/DocData.ts";

/** With the whole date: "tomorrow" would be wrong the day after. */
function formatDueDate({ date, time }: TextAttributes): string {
  const due = new Date(typeof date === "number" ? date : Number.NaN);
  if (Number.isNaN(due.getTime())) return "";
  return due.toLocaleString([], { dateStyle: "medium", timeStyle: time ? "short" : undefined });
}

/** What a box says where there is only text, in the language and time zone of whoever reads it here. */
export function boxToText(box: TextAttributes): string {
  if (box.type === "calendar") return formatDueDate(box);
  const text = [box.text, box.tex, box.name, box.fileName].find((field) => typeof field === "string" && field);
  return typeof text === "string" ? text : "";
}
