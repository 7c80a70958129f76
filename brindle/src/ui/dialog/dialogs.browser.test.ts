import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, dragPointer, expectNoPopup, findShown, movePointer, pointAt } from "../../../testing/pointer.ts";
import type { DialogFieldValue } from "./inputDialog.ts";
import { PopoverDialog } from "./PopoverDialog.ts";

const LINE = "one «two» three";

beforeEach(() => page.viewport(820, 640));

describe("a standard dialog", () => {
  test.each([
    { keys: ["Enter"], calls: [1, 0] },
    { keys: ["x", "Escape"], calls: [0, 1] },
    { keys: ["Tab", "Enter"], calls: [0, 1] },
  ])("answers $keys once, and typing goes on where it was", async ({ keys, calls }) => {
    const e = await openEditor([LINE]);
    const [onOK, onCancel] = [vi.fn(), vi.fn()];
    e.editor.showDialog({ type: "confirm", text: "Sure?", onOK, onCancel });
    await e.press(...keys);
    await expectNoPopup();
    expect([onOK.mock.calls.length, onCancel.mock.calls.length]).toEqual(calls);
    expect(e.lines()).toEqual([LINE]);
    await e.press("x");
    expect(e.lines()).toEqual(["one x‸ three"]);
  });

  test("has a name, keeps Tab inside, and closes on Escape when the focus is lost", async () => {
    const e = await openEditor([LINE]);
    const outside = document.body.appendChild(document.createElement("button"));
    onTestFinished(() => outside.remove());
    const content = document.createElement("div");
    content.innerHTML = `<button>a</button><div tabindex="0">b<i tabindex="-1"></i></div><button disabled>c</button>`;
    const dialog = e.editor.showDialog({ type: "dialog", content, label: "Choose" });
    expect(document.querySelector('[role="dialog"]')?.ariaLabel).toBe("Choose");
    const seen: unknown[] = [];
    for (const key of ["Tab", "Tab", "Tab", "Shift+Tab"]) {
      await e.press(key);
      seen.push(document.activeElement?.textContent);
    }
    expect(seen).toEqual(["a", "b", "a", "b"]);
    // An entry of a list, which the arrow keys have reached.
    content.querySelector("i")?.focus();
    await e.press("Tab");
    expect(document.activeElement?.textContent).toBe("a");
    document.activeElement?.remove();
    await e.press("Tab");
    expect(document.activeElement?.textContent).toBe("b");
    document.activeElement?.remove();
    await e.press("Escape");
    expect([dialog.isVisible(), e.lines()]).toEqual([false, [LINE]]);
  });

  test("runs OK once at a time, and no key reaches the note meanwhile", async () => {
    const e = await openEditor([LINE]);
    let finish = () => {};
    const onOK = vi.fn(() => new Promise<void>((resolve) => (finish = resolve)));
    e.editor.showDialog({ type: "confirm", text: "Sure?", onOK });
    await e.press("Enter", "Enter", "x", "Backspace");
    expect(onOK).toHaveBeenCalledOnce();
    finish();
    await expectNoPopup();
    expect(e.lines()).toEqual([LINE]);
  });

  test("with fields shows an error at its field, and leaves Enter to a text area", async () => {
    const e = await openEditor([LINE]);
    const second = { id: "b", inputType: "textarea" } as const;
    const seen: string[][] = [];
    function onOK(_data: unknown, values: DialogFieldValue[]) {
      seen.push(values.map(({ value }) => value));
      return seen.length > 1 || { inputOptions: second, error: new Error("Missing") };
    }
    e.editor.showDialog({ type: "input", inputList: [{ id: "a" }, second], onOK });
    await e.type("a\n");
    await findShown(".error:has(textarea:focus) .dialog-input-error", "Missing");
    await e.type("b\nc");
    expect(document.querySelector(".dialog-input-content.error")).toBeNull();
    await e.press("Control+Enter");
    expect(seen.at(-1)).toEqual(["a", "b\nc"]);
    expect(e.lines()).toEqual([LINE]);
  });
});

test.each<{ name: string; act: (e: TestEditor) => unknown }>([
  { name: "Escape", act: (e: TestEditor) => e.press("Escape") },
  { name: "a click outside", act: () => clickOn({ x: 810, y: 630 }) },
  { name: "scrolling", act: (e: TestEditor) => e.editor.editorElement.scrollBy(0, 50) },
])("a centred popover dialog closes on $name", async ({ act }) => {
  const e = await openEditor([LINE, ...Array.from({ length: 40 }, () => "more")]);
  const [content, onHidden] = [document.createElement("input"), vi.fn(() => e.lines()[0])];
  const options = { content, onHidden, onShown: () => content.focus(), placementCenter: true };
  new PopoverDialog(e.editor, { ...options, popoverOptions: { commandTarget: e.block(0) } }).show();
  await findShown("input:focus");
  await act(e);
  await expectNoPopup();
  expect(onHidden.mock.results).toEqual([{ type: "return", value: LINE }]);
});

describe("the link dialog", () => {
  test.each([
    { line: LINE, typed: "\na.org\n", after: "one [two](http://a.org)‸ three" },
    { line: LINE, typed: "\nmailto:a@b.org\n", after: "one [two](mailto:a@b.org)‸ three" },
    { line: LINE, typed: "\nlocalhost:80\n", after: "one [two](http://localhost:80)‸ three" },
    { line: LINE, typed: "\njavascript:x\n", after: "one [two](http://javascript:x)‸ three" },
    { line: LINE, typed: "s\na.org\n", after: "one [twos](http://a.org)‸ three" },
    { line: "one ‸", typed: "\na.org\n", after: "one [http://a.org](http://a.org)‸" },
    { line: "[o‸ne](#top) two", typed: "s\n\n", after: "[ones](#top)‸ two" },
  ])("on '$line' gives '$after' in one undo step", async ({ line, typed, after }) => {
    const e = await openEditor([line]);
    const before = e.texts();
    await e.press("Control+k");
    await e.type(typed);
    expect(e.lines()).toEqual([after]);
    await expectNoPopup();
    await e.press("Control+z");
    expect(e.texts()).toEqual(before);
  });

  test("leaves an unedited text its formats and boxes", async () => {
    const box = { insert: " ", attributes: { box: true, type: "br", id: "box" } };
    const text = [{ insert: "a", attributes: { "style-bold": true } }, box, { insert: "b" }];
    const e = await openEditor([{ id: "line", type: "text", text }]);
    await e.select(0, 0, 0, 3);
    await e.press("Control+k");
    await e.type("\na.org\n");
    expect(e.stored(0).text).toMatchObject([text[0], box, { insert: "b", attributes: { link: "http://a.org" } }]);
  });

  test("refuses an empty address, and Escape leaves the caret behind the selection", async () => {
    const e = await openEditor([LINE]);
    await e.press("Control+k");
    await e.type("\nhttps://\n");
    await findShown(".error .dialog-input-error", "Please enter the link address");
    await e.press("Escape", "!");
    expect(e.lines()).toEqual(["one two!‸ three"]);
    expect([e.editor.linkDialogShow, document.querySelector(".link-mask-container")]).toEqual([false, null]);
  });

  test("leaves the caret or the focus where the click that closes it has put them", async () => {
    const e = await openEditor(["first", LINE]);
    const field = document.body.appendChild(document.createElement("input"));
    field.style.cssText = "position:fixed;right:20px;bottom:20px;z-index:1";
    onTestFinished(() => field.remove());
    for (const place of [field, pointAt(e.block(0), 2)]) {
      await e.select(1, 4, 1, 7);
      await e.press("Control+k");
      await findShown(".editor-link-text-input:focus");
      await clickOn(place);
      await expectNoPopup();
      await e.type("x");
    }
    expect([field.value, ...e.lines()]).toEqual(["x", "fix‸rst", "one two three"]);
  });

  test("leaves its line readable in the window's lower right corner", async () => {
    const e = await openEditor([LINE]);
    e.block(0).style.cssText = `margin: ${innerHeight - 120}px 0 0 ${innerWidth - 200}px`;
    await e.press("Control+k");
    const dialog = await findShown(".editor-link-input-container");
    await expect.poll(() => dialog.getBoundingClientRect().right).toBeLessThan(innerWidth);
    expect(dialog.getBoundingClientRect().bottom).toBeLessThan(e.block(0).getBoundingClientRect().top);
  });

  test("stays in a low window when its error text appears", async () => {
    await page.viewport(820, 320);
    const e = await openEditor([LINE]);
    await e.press("Control+k");
    const ok = await findShown(".editor-button", "OK");
    await e.type("\n\n");
    await findShown(".error .dialog-input-error");
    await expect.poll(() => ok.getBoundingClientRect().bottom).toBeLessThan(innerHeight);
  });

  test("closes when the note turns read-only", async () => {
    const e = await openEditor([LINE]);
    await e.press("Control+k");
    await findShown(".editor-link-text-input:focus");
    e.editor.setReadOnly(true);
    await expectNoPopup();
  });

  test("has a bar that gets out of the way of typing", async () => {
    const e = await openEditor(["one [two](http://a.org) three‸"]);
    await movePointer(pointAt(e.block(0), 5));
    await findShown('[aria-label="Edit"]');
    await e.type("!");
    await expectNoPopup();
  });

  test("opens from the bar under a link, which also unlinks", async () => {
    const e = await openEditor(["‸one [two](http://a.org) three"]);
    await movePointer(pointAt(e.block(0), 5));
    await clickOn(await findShown('[aria-label="Edit"]'));
    await findShown(".editor-link-text-input:focus");
    await e.press("Enter", "End");
    await e.type("/b");
    await clickOn(await findShown(".editor-button", "OK"));
    expect(e.lines()).toEqual(["one [two](http://a.org/b)‸ three"]);
    await movePointer(pointAt(e.block(0), 5));
    await clickOn(await findShown('[aria-label="Unlink"]'));
    expect(e.lines()).toEqual(["one two‸ three"]);
    await expectNoPopup();
  });
});

test.each([
  { name: "a modal dialog", open: (e: TestEditor) => e.editor.showDialog({ type: "confirm", text: "Sure?" }) },
  { name: "the link dialog", open: (e: TestEditor) => e.press("Control+k") },
  { name: "the context menu", open: (e: TestEditor) => clickOn(pointAt(e.block(0), 5), "right") },
  {
    name: "the palette",
    async open(e: TestEditor) {
      await dragPointer(pointAt(e.block(0), 0), pointAt(e.block(0), 3));
      await movePointer(await findShown(".toolbar-button[class*=color-]"));
      await findShown(".editor-color-palette");
    },
  },
])("destroying the editor under $name leaves no popup and no listener", async ({ open }) => {
  const e = await openEditor([LINE]);
  const pages = [document, document.body, window] as EventTarget[];
  const spies = pages.map((on) => [vi.spyOn(on, "addEventListener"), vi.spyOn(on, "removeEventListener")] as const);
  await open(e);
  await findShown(".tippy-box, .dialog-main");
  e.editor.destroy();
  const left = spies.flatMap(([added, removed]) =>
    added.mock.calls.filter(([name, listener]) => !removed.mock.calls.some(([n, l]) => n === name && l === listener)),
  );
  vi.restoreAllMocks();
  // With these two the positioning library tells touch from mouse, once for the page.
  expect(left.map(([name]) => name).filter((name) => name !== "touchstart" && name !== "blur")).toEqual([]);
  expect(document.querySelector(".tippy-box, #editor-popover-mask, #editor-dialog-background")).toBeNull();
});
