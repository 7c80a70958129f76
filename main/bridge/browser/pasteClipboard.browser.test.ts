import { expect, onTestFinished, test, vi } from "vitest";
import { pasteClipboard } from "./pasteClipboard.ts";

test.each([
  { name: "goes where it was asked for", next: "first", pasted: ["first"] },
  { name: "that comes late leaves the next note alone", next: "second", pasted: [] },
])("a paste $name", async ({ next, pasted }) => {
  const fields = Object.fromEntries(["first", "second"].map((id) => [id, document.createElement("textarea")]));
  const heard: string[] = [];
  for (const [id, field] of Object.entries(fields)) {
    document.body.append(field);
    field.addEventListener("paste", () => heard.push(id));
    onTestFinished(() => field.remove());
  }
  const item = new ClipboardItem({ "text/plain": new Blob(["secret"], { type: "text/plain" }) });
  vi.spyOn(navigator.clipboard, "read").mockResolvedValue([item]);
  fields.first?.focus();
  const pasting = pasteClipboard();
  fields[next]?.focus();
  await pasting;
  expect(heard).toEqual(pasted);
});
