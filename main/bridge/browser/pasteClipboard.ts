import { createPasteEvent } from "../../../base/index.ts";

/** Stands in for the browser's paste command, which a page may not give. The browser may ask the user first. */
export async function pasteClipboard(): Promise<void> {
  const target = document.activeElement;
  const clipboardData = new DataTransfer();
  // As in a paste of the browser's own, or a part of a note would arrive without what only our notes have.
  const clipboard: { read(options: { unsanitized: string[] }): Promise<ClipboardItems> } = navigator.clipboard;
  for (const item of await clipboard.read({ unsanitized: ["text/html"] })) {
    for (const type of item.types) {
      const content = await item.getType(type);
      if (type.startsWith("text/")) clipboardData.setData(type, await content.text());
      else clipboardData.items.add(new File([content], `image.${type.replace(/.*\//, "")}`, { type }));
    }
  }
  // Whoever has gone on to another note meanwhile doesn't want it there.
  if (document.activeElement === target) target?.dispatchEvent(createPasteEvent(clipboardData));
}
