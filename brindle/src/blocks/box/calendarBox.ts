import { assert, boxToText } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { updateText } from "../../utils/dom.ts";
import type { BoxClass } from "./BoxClass.ts";
import { panelHooks } from "./boxPanel.ts";
import { createCalendarPanel } from "./calendarPanel.ts";
import { createDueDate, type DueDate, formatDueDate, getUrgency, readDueDate } from "./dueDate.ts";

/** A page that stays as it was loaded goes on paper, where "Tomorrow" would be wrong the day after. */
function getLabel({ options }: Editor, due: DueDate): string {
  return options.disableRealTime ? boxToText({ ...due, type: "calendar" }) : formatDueDate(due);
}

/** Brings those on the page up to date, which tell how near they are: a note may stay open for days. */
export function redrawDueDates(editor: Editor): void {
  for (const box of editor.rootContainer().querySelectorAll<HTMLElement>(".box-calendar")) {
    const due = readDueDate({ date: Number(box.dataset.date), time: box.dataset.time });
    const urgency = getUrgency(due);
    for (const name of ["error", "warning"]) box.classList.toggle(name, name === urgency);
    const label = box.firstElementChild;
    if (label) updateText(label, getLabel(editor, due));
  }
}

/** A due date with a reminder, mostly in a task. The editor only stores the reminder; the host acts on it. */
export const calendarBox: BoxClass = {
  ...panelHooks,
  prefix: "/:d",
  customSuggestTheme: "calendar-box",
  available: ({ options }) => !options.disableCalendar,
  createBoxData: async () => createDueDate(),

  createNode(editor, data) {
    const due = readDueDate(data);
    const urgency = getUrgency(due);
    return {
      classes: urgency ? ["box-calendar", urgency] : ["box-calendar"],
      // With them, a date that is put off never passes for the drawing of the one before, which reads otherwise by now.
      attributes: { "data-date": String(due.date), "data-time": due.time ? "true" : "" },
      children: [{ type: "text", text: getLabel(editor, due) }],
    };
  },

  renderAutoSuggestItem(editor, _item, { data: { block, boxData } }) {
    assert(boxData, "the panel needs a date box");
    return createCalendarPanel(editor, block, boxData.id);
  },
  handleBoxClicked: (editor, data, block) => editor.editBox(data, block),
};
