import { assert } from "../../../../commons/index.ts";
import type { BoxClass } from "./BoxClass.ts";
import { panelHooks } from "./boxPanel.ts";
import { createCalendarPanel } from "./calendarPanel.ts";
import { createDueDate, formatDueDate, getUrgency, readDueDate } from "./dueDate.ts";

/** A due date with a reminder, mostly in a task. The editor only stores the reminder; the host acts on it. */
export const calendarBox: BoxClass = {
  ...panelHooks,
  prefix: "/:d",
  customSuggestTheme: "calendar-box",
  available: ({ options }) => !options.disableCalendar,
  createBoxData: async () => createDueDate(),

  createNode(_editor, data) {
    const due = readDueDate(data);
    const urgency = getUrgency(due);
    return {
      classes: urgency ? ["box-calendar", urgency] : ["box-calendar"],
      children: [{ type: "text", text: formatDueDate(due) }],
    };
  },

  renderAutoSuggestItem(editor, _item, { data: { block, boxData } }) {
    assert(boxData, "the panel needs a date box");
    return createCalendarPanel(editor, block, boxData.id);
  },
  handleBoxClicked: (editor, data, block) => editor.editBox(data, block),
};
