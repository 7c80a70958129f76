import { redrawDueDates } from "../blocks/box/calendarBox.ts";
import { redrawCommentTimes } from "../comment/commentElements.ts";
import type { Editor } from "./Editor.ts";

const MINUTE_MS = 60_000;

/** Keeps true what the page says of a time, as "Tomorrow" or "Just now". */
export function followTime(editor: Editor): void {
  const redraw = () => {
    redrawDueDates(editor);
    redrawCommentTimes(editor);
  };
  const timer = setInterval(redraw, MINUTE_MS);
  editor.own(() => clearInterval(timer));
}
