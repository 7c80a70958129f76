import { isEqual } from "es-toolkit";
import type { Editor } from "../../editor/Editor.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { i18n } from "../../locale/i18n.ts";
import { Calendar } from "../../ui/Calendar.ts";
import { createCheckbox, createElement } from "../../utils/dom.ts";
import { readBlockText } from "../blockData.ts";
import { isPrintableKey, isShortcutEvent } from "../keyboard/keyboardTypes.ts";
import { canChangeBox } from "./boxActions.ts";
import { isBoxData } from "./boxData.ts";
import { createPanel } from "./boxPanel.ts";
import {
  createDueDate,
  dayOf,
  type DueDate,
  getFirstReminder,
  getReminders,
  NO_REMINDER,
  readDueDate,
} from "./dueDate.ts";
import { asText } from "./storedFields.ts";

const SELECTABLE_YEARS = 100;
/** Whoever types on before means today, and writes in the note. */
const FOCUS_DELAY_MS = 400;

/** Each control writes its own fields onto the box as it is by then, so what others change meanwhile stays. */
export function createCalendarPanel(editor: Editor, block: HTMLElement, boxId: string): HTMLElement {
  const read = () => readDueDate(editor.getBoxData(boxId));
  const panel = createPanel(editor, "editor-calendar-box", isText);
  const max = new Date();
  max.setFullYear(max.getFullYear() + SELECTABLE_YEARS);
  const calendar = new Calendar(panel, { date: new Date(read().date), min: new Date(), max });
  const [hasTime, time] = createRow(panel, "calendar-time-container", i18n.calendar.setTimeLabel, "input");
  const [reminds, reminders] = createRow(
    panel,
    "calendar-reminder-container",
    i18n.calendar.setReminderLabel,
    "select",
  );
  time.type = "time";
  // For the clock of the reader's country. Only the desktop program's fields go by it.
  time.lang = Intl.DateTimeFormat().resolvedOptions().locale;
  createElement("div", ["calendar-mentions-container"], panel, i18n.calendar.mentions + getMentions(block).join(", "));

  const refresh = () => {
    const due = read();
    const clock = new Date(due.date).toTimeString().slice(0, "hh:mm".length);
    // Writing even the same value would end the entry of a two-digit number.
    if (time.value !== clock) time.value = clock;
    hasTime.checked = due.time;
    time.style.display = due.time ? "" : "none";
    reminds.checked = due.reminder !== NO_REMINDER;
    reminders.style.display = reminds.checked ? "" : "none";
    const choices = getReminders(due.time);
    reminders.replaceChildren(
      ...choices.map(([value, label]) => new Option(label, value, false, value === due.reminder)),
    );
  };
  const change = (getFields: (due: DueDate) => Partial<DueDate>) => {
    const data = editor.getBoxData(boxId);
    const fields = getFields(readDueDate(data));
    const isOther = !isEqual({ ...data, ...fields }, data);
    // What is set too late for an early reminder reminds when it is due.
    if (isOther && canChangeBox(editor, boxId)) editor.updateBoxData(boxId, { ...fields, modified: Date.now() });
    refresh();
  };

  /** Of the last due date with a time. A day without one doesn't keep it. */
  let clock = read().time ? read().date : createDueDate().date;
  hasTime.addEventListener("change", () =>
    change((due) => {
      if (due.time) clock = due.date;
      return withTime(due, hasTime.checked, clock);
    }),
  );
  reminds.addEventListener("change", () =>
    change((due) => ({ reminder: reminds.checked ? getFirstReminder(due.time) : NO_REMINDER })),
  );
  reminders.addEventListener("change", () => change(() => ({ reminder: reminders.value })));
  time.addEventListener("change", () => {
    // The field is empty while a part of it is.
    const [hours = 0, minutes] = time.value.split(":").map(Number);
    if (minutes !== undefined) change((due) => ({ date: new Date(due.date).setHours(hours, minutes) }));
  });
  calendar.setCallback((day) =>
    change(({ date, time: counts }) => (counts ? { date: atClock(day.getTime(), date) } : dayOf(day.getTime()))),
  );

  refresh();
  if (canChangeBox(editor, boxId)) {
    const isBusy = () => panel.contains(document.activeElement) || editor.isComposing();
    editor.later(() => isBusy() || calendar.focus(), FOCUS_DELAY_MS);
  } else {
    for (const part of panel.children) part.toggleAttribute("inert");
    editor.later(() => panel.focus({ preventScroll: true }), FOCUS_DELAY_MS);
  }
  return panel;
}

/** Only the fields and buttons have a use for it. Whoever types elsewhere goes on writing behind the date. */
function isText(event: KeyboardEvent): boolean {
  const isUsed = event.target instanceof Element && event.target.matches("input, select, button");
  return isPrintableKey(event.key) && !isShortcutEvent(event) && !isUsed;
}

/** On the day of the one and at the time of the other. */
function atClock(day: number, clock: number): number {
  return new Date(day).setHours(new Date(clock).getHours(), new Date(clock).getMinutes(), 0, 0);
}

/** Days with and without a time have different reminders. */
function withTime({ date, reminder }: DueDate, time: boolean, clock: number): Partial<DueDate> {
  return {
    time,
    ...(time ? { date: atClock(date, clock) } : dayOf(date)),
    reminder: reminder === NO_REMINDER ? reminder : getFirstReminder(time),
  };
}

function createRow<Tag extends "input" | "select">(panel: HTMLElement, className: string, label: string, tag: Tag) {
  const row = createElement("div", [className], panel);
  const holder = createElement("div", ["calendar-check-container"], row);
  const check = createCheckbox(["calendar-check"], holder, label, ["calendar-label"]);
  const control = createElement(tag, ["calendar-control"], row);
  control.ariaLabel = label;
  return [check, control] as const;
}

function getMentions(block: HTMLElement): string[] {
  const boxes = readBlockText(block).ops.filter(isBoxData);
  return boxes.filter((box) => box.attributes.type === BOX_TYPE.MENTION).map((box) => asText(box.attributes.text));
}
