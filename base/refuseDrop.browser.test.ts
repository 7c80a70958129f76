import { expect, onTestFinished, test } from "vitest";
import { refuseDrop } from "./refuseDrop.ts";

test.each([
  { dragged: "words", place: "text", isRefused: false },
  { dragged: "words", place: "elsewhere", isRefused: true },
  { dragged: "a file", place: "text", isRefused: true },
  { dragged: "a file", place: "elsewhere", isRefused: true },
])("$dragged on $place", ({ dragged, place, isRefused }) => {
  const target = document.createElement("p");
  if (place === "text") target.contentEditable = "true";
  document.body.append(target);
  addEventListener("drop", refuseDrop);
  onTestFinished(() => (target.remove(), removeEventListener("drop", refuseDrop)));
  const dataTransfer = new DataTransfer();
  if (dragged === "words") dataTransfer.setData("text/plain", dragged);
  else dataTransfer.items.add(new File([dragged], "a.txt"));
  const event = new DragEvent("drop", { dataTransfer, bubbles: true, cancelable: true });
  target.dispatchEvent(event);
  expect(event.defaultPrevented).toBe(isRefused);
});
