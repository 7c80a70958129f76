import { takesText } from "./takesText.ts";

/** In editable text the browser inserts what is dropped; anything else it would open, a file also there. */
export function refuseDrop(event: DragEvent): void {
  const { defaultPrevented, dataTransfer, target } = event;
  if (defaultPrevented || !dataTransfer || (takesText(target) && !dataTransfer.types.includes("Files"))) return;
  dataTransfer.dropEffect = "none";
  event.preventDefault();
}
