// Firefox counts them when they stand in editable text.
const TEXT = ":read-write:not([type=checkbox], [type=radio])";

/** Whether what is typed, pasted or dropped on an element goes into its text. */
export function takesText(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && target.matches(TEXT);
}
