import { takesText } from "./takesText.ts";

const MIDDLE_BUTTON = 1;

/** The field, or the paragraph, that a press on an element brings the caret to: also one on a date, which takes no text itself. */
function findLine(target: EventTarget | null): HTMLElement | null {
  let line = target instanceof Element ? target : null;
  while (line && !line.matches("input, textarea") && getComputedStyle(line).display.startsWith("inline"))
    line = line.parentElement;
  return takesText(line) ? line : null;
}

/** Not so in Firefox after a press on what stands before a line: its checkbox or number. */
function hasCaret(line: HTMLElement): boolean {
  const selection = document.getSelection();
  return line.matches("input, textarea") || (!!selection?.isCollapsed && line.contains(selection.focusNode));
}

/**
 * On Linux the middle button pastes what was last selected in any program. Browsers put it at the caret, however far from
 * there the button is pressed. With this they do so only when it is pressed and released on text.
 */
export function refuseStrayPaste(): void {
  let isPressOnText = false;
  /** Where the middle button was released. Undefined once that paste would have come: a later one is a key's or a menu's. */
  let line: HTMLElement | null | undefined;
  const forget = () => (line = undefined);
  const handlePress = ({ button, target }: MouseEvent) => {
    if (button === MIDDLE_BUTTON) isPressOnText = findLine(target) !== null;
  };
  const handleRelease = ({ button, target }: MouseEvent) => {
    line = button === MIDDLE_BUTTON ? findLine(target) : undefined;
    setTimeout(forget);
  };
  const handlePaste = (event: ClipboardEvent) => {
    // Chromium brings the caret into selected text only after the release.
    if (line === undefined || (isPressOnText && line && hasCaret(line))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  // A disabled control gives only the pointer's events, and a second button only the mouse's.
  for (const type of ["pointerdown", "mousedown"] as const) addEventListener(type, handlePress, { capture: true });
  for (const type of ["pointerup", "mouseup"] as const) addEventListener(type, handleRelease, { capture: true });
  // On a busy page the next key comes before the timer.
  addEventListener("keydown", forget, { capture: true });
  addEventListener("paste", handlePaste, { capture: true });
}
