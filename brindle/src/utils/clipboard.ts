import { createElement } from "./elements.ts";

/** Whether pictures can be put on the clipboard: on a secure page, which the desktop shell's pages are too. */
export function clipboardWriteFileEnable(): boolean {
  return isSecureContext || /electron/i.test(navigator.userAgent);
}

/** For pages without the asynchronous clipboard: the copy command takes what is selected. */
function copyThroughSelection(text: string): void {
  const area = createElement("textarea", null, document.body);
  area.style.cssText = "position: absolute; left: -1000000px; z-index: -10000";
  area.value = text;
  area.select();
  const copied = document.execCommand("copy");
  area.remove();
  if (!copied) throw new Error("the browser refused to copy");
}

/** Rejects when the browser refuses. */
export async function copyText(text: string): Promise<void> {
  if (navigator.clipboard) await navigator.clipboard.writeText(text);
  else copyThroughSelection(text);
}

/** Rejects when the browser refuses. */
export async function getClipboardText(): Promise<string> {
  return navigator.clipboard.readText();
}
