/** A paste of what the page itself has at hand. Firefox leaves the data out of an event that a page makes. */
export function createPasteEvent(clipboardData: DataTransfer): ClipboardEvent {
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  return Object.defineProperty(event, "clipboardData", { value: clipboardData });
}
