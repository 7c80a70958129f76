/** Whether keys would reach nothing: the element that had the focus is gone, or its tab is hidden. */
export function isFocusLost(): boolean {
  const element = document.activeElement;
  return !element || element.matches("body, [role=tabpanel][aria-hidden=true] *");
}
