/** Whether keys go into a text. That of an HTML note is in a frame. */
export function isTextFocused(): boolean {
  const { activeElement: focused } = document;
  const inner = focused instanceof HTMLIFrameElement ? focused.contentDocument?.activeElement : focused;
  return Boolean((inner as HTMLElement | null | undefined)?.isContentEditable);
}
