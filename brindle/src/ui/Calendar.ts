/*
 * Draws one month as a grid of day cells and reports the day that is clicked or confirmed with
 * Enter. Paging replaces the first day of the month on show and draws the grid anew, with fresh
 * listeners on each cell that can be picked. A pick leaves the grid in place, moves the mark,
 * stores the value and then calls the callback.
 */
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { t } from "../locale/i18n.ts";
import { isSameDay } from "../utils/date.ts";
import { createElement, createIconButton } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";

const WEEK_DAYS = ["mon", "tue", "wed", "thu", "fri", "sat", "sun"];
const MONTHS = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];
const SELECTED_CLASS = "selected";

export interface CalendarOptions {
  /** The day shown as picked; by default today. */
  date?: Date;
  /** The bounds count only together, and never exclude today. */
  min?: Date;
  max?: Date;
}

/**
 * Drops the time in local time, so that dates can be compared as whole days.
 */
function startOfDay(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

function createPart(tag: "div" | "section", id: string, parent: HTMLElement): HTMLElement {
  return Object.assign(createElement(tag, null, parent), { id });
}

/** Picks a day from a month's grid. It opens on this month. Its parts have ids, so a page shows one at a time. */
export class Calendar {
  /**
   * Starts as the given date with its time of day; after a pick it is a local midnight.
   */
  value: Date;
  /**
   * Must stand above `month`, whose first value is worked out from it.
   */
  private readonly today = startOfDay(new Date());
  /** The first day of the month on show. */
  private month = new Date(this.today.getFullYear(), this.today.getMonth(), 1);
  private readonly bounds: { min: Date; max: Date } | null;
  private readonly title: HTMLElement;
  private readonly grid: HTMLElement;
  private callback: ((date: Date) => void) | null = null;

  constructor(host: HTMLElement, { date = new Date(), min, max }: CalendarOptions = {}) {
    this.value = date;
    this.bounds = min && max ? { min: startOfDay(min), max: startOfDay(max) } : null;

    const wrapper = createPart("div", "calendar-wrapper", host);
    const header = createElement("header", null, wrapper);
    this.title = createElement("h4", null, header);
    const navigation = createPart("section", "navigation-wrapper", header);
    this.addPagingButton(navigation, "previous", -1);
    this.addPagingButton(navigation, "next", 1);

    const body = createPart("div", "calendar", wrapper);
    const weekDays = createPart("section", "calendar-days", body);
    for (const day of WEEK_DAYS) createElement("span", null, weekDays, t(`calendar.week.${day}`));
    this.grid = createPart("section", "calendar-grid", body);
    // Lets `focus` reach the grid by script without making it a stop for the Tab key.
    this.grid.tabIndex = -1;
    this.drawMonth();
  }

  /** It gets the picked day at local midnight. */
  setCallback(callback: (date: Date) => void): void {
    this.callback = callback;
  }

  focus(): void {
    this.grid.focus({ preventScroll: true });
  }

  private addPagingButton(parent: HTMLElement, direction: "previous" | "next", months: number): void {
    const button = createIconButton(Icons.arrowLeftIcon, null, parent);
    Object.assign(button, { id: `${direction}-month`, type: "button", ariaLabel: `Go to ${direction} month` });
    button.addEventListener("click", () => {
      // The month may run over the year's end: December 2024 plus one is month 12 of 2024, which
      // `Date` turns into January 2025. Counting from the 1st keeps a short month from being
      // skipped.
      this.month = new Date(this.month.getFullYear(), this.month.getMonth() + months, 1);
      this.drawMonth();
    });
  }

  private drawMonth(): void {
    const [year, month] = [this.month.getFullYear(), this.month.getMonth()];
    this.title.textContent = `${t(`calendar.month.${MONTHS[month]}`)} - ${year}`;
    this.grid.replaceChildren();
    // `getDay` counts from Sunday, the grid from Monday. 1 January 2025 is a Wednesday, so (3 + 6)
    // % 7 gives 2 blanks; a Sunday gives 6.
    const blankCount = (this.month.getDay() + 6) % 7;
    for (let blank = 0; blank < blankCount; blank++)
      createElement("span", null, createElement("span", null, this.grid));
    // Day 0 of the next month is the last day of this one, 28 for February 2025.
    const dayCount = new Date(year, month + 1, 0).getDate();
    for (let day = 1; day <= dayCount; day++) this.addDay(new Date(year, month, day));
  }

  private addDay(date: Date): void {
    const cell = createElement("time", null, this.grid);
    createElement("span", null, cell, String(date.getDate()).padStart(2, "0"));
    const isToday = isSameDay(date, this.today);
    cell.classList.toggle("today", isToday);
    cell.classList.toggle(SELECTED_CLASS, isSameDay(date, this.value));
    // Both bounds are midnights like `date`, so the first and the last day themselves stay open. A
    // disabled cell returns before it gets a tab stop or listeners.
    if (!isToday && this.bounds && (date < this.bounds.min || date > this.bounds.max)) {
      cell.classList.add(EDITOR_CLASS.DISABLED);
      return;
    }
    cell.tabIndex = 0;
    cell.addEventListener("click", () => this.pick(cell, date));
    cell.addEventListener("keydown", (event) => {
      if (event.key !== "Enter") return;
      // The callback may hand the focus to the note, which must not get this key.
      event.preventDefault();
      this.pick(cell, date);
    });
  }

  private pick(cell: HTMLElement, date: Date): void {
    // Runs over the blanks too, which just stay unmarked.
    for (const other of this.grid.children) other.classList.toggle(SELECTED_CLASS, other === cell);
    // A copy, because the cell's listeners keep `date` for later picks.
    this.value = new Date(date);
    this.callback?.(this.value);
  }
}
