import { afterEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { DocBlock } from "../../../../commons/index.ts";
import { expectFocusOn, lineOf, shown, storedBoxes, withSuggestions } from "../../../testing/boxes.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { cellAt, createTableDoc } from "../../../testing/tables.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { fileBox } from "./fileBox.ts";

const PICTURE = "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='20' height='20'/%3E";
const FILE = { type: "file", src: "abc.txt", fileName: "plan.txt", fileSize: 4, fileType: "text/plain" };
const LOCK = { userId: "bob", displayName: "Bob", locked: 1 };

afterEach(() => vi.restoreAllMocks());

describe("the date box", () => {
  test("opens its panel from a quickly typed trigger, stores each change, and gives the keys back", async () => {
    // The panel shows the month of tomorrow, which has to hold today as well.
    vi.setSystemTime(new Date(2025, 0, 15, 9));
    onTestFinished(() => void vi.useRealTimers());
    const e = await openEditor([lineOf({ type: "mention", text: "Bob" }, " by ")], withSuggestions());
    await e.select(0, -1);
    await e.type("/:d");
    await expectFocusOn(".editor-calendar-box *");
    expect((await shown(".calendar-mentions-container")).textContent).toBe("Mentions: Bob");
    expect((await shown(".box-calendar")).textContent).toMatch(/^Tomorrow \d/);
    const due = () => storedBoxes(e)[1];

    await userEvent.selectOptions(await shown("select.calendar-control"), "30minutes");
    await userEvent.fill(await shown("input.calendar-control"), "07:45");
    await userEvent.click(await shown("#calendar-grid .today"));
    const today = { date: new Date().setHours(7, 45, 0, 0), time: true };
    expect(due()).toMatchObject({ ...today, reminder: "30minutes", modified: Date.now() });
    const allDay = { date: Date.UTC(2025, 0, 15, 10), time: false, reminder: "no-time-1day" };
    await page.getByText("Set Time:").click();
    expect(due()).toMatchObject(allDay);
    await page.getByText("Set Time:").click();
    expect(due()).toMatchObject({ ...today, reminder: "on-time" });
    await page.getByText("Set Time:").click();
    await userEvent.click(await shown("#calendar-grid .today"));
    expect(due()).toMatchObject(allDay);
    await page.getByText("Remind:").click();
    expect(due()?.reminder).toBe("none");
    expect(document.querySelector(".box-calendar.error.active")).not.toBeNull();

    await e.press("Escape");
    await e.type("x");
    expect(e.lines()).toEqual(["⟦mention⟧ by ⟦calendar⟧ x‸"]);
    expect(document.querySelector(".editor-calendar-box, .box-calendar.active")).toBeNull();
  });

  test("leaves to the note what is typed on, also after a pause or with an input method", async () => {
    const e = await openEditor(["‸"], withSuggestions());
    await e.type("/:d");
    await expectFocusOn(".editor-calendar-box *");
    await e.type("now /:d");
    await e.compose(["mai"]);
    // By then the calendar would have the keys.
    await new Promise((resolve) => setTimeout(resolve, 500));
    await e.compose(["mai "], "买");
    expect(e.lines()).toEqual(["⟦calendar⟧ now ⟦calendar⟧ 买‸"]);
    expect(document.querySelector(".editor-calendar-box")).toBeNull();
  });

  test("says what day it is, and how near, for as long as the note is open", async () => {
    // The snapshot is drawn elsewhere on the page, where the next test would find its date.
    const isDrawn = () => expect(document.querySelector(".editor-snapshot-workshop")).toBeNull();
    onTestFinished(() => vi.waitFor(isDrawn, 10_000));
    vi.useFakeTimers({ now: new Date(2025, 0, 15, 23), toFake: ["Date", "setInterval"] });
    onTestFinished(() => void vi.useRealTimers());
    const due = new Date(2025, 0, 16, 23, 30);
    const line = lineOf("call ", { type: "calendar", date: due.getTime(), time: true });
    const doc = JSON.stringify({ blocks: [line] });
    const snapshot: DocBlock = { id: "_1", type: "embed", embedType: "snapshot", embedData: { doc } };
    const e = await openEditor([line, snapshot]);
    await shown(".editor-snapshot-content .box-calendar");
    const dates = () =>
      [...e.editor.rootContainer().querySelectorAll(".box-calendar")].map(({ classList, textContent }) => [
        classList.contains("warning") ? "warning" : "error",
        textContent.replace(/ .*/, ""),
      ]);
    expect(dates()).toEqual(Array(2).fill(["warning", "Tomorrow"]));
    const text = e.block(0).querySelector(".box-calendar > span")?.firstChild;
    vi.advanceTimersByTime(2 * 3_600_000);
    const overdue = ["error", due.toLocaleDateString()];
    expect(dates()).toEqual([overdue, overdue]);
    // Marks of a search hold on to it.
    expect(text?.isConnected).toBe(true);
    e.editor.updateBoxData(storedBoxes(e)[0]?.id ?? "", { date: due.setDate(17) });
    expect(dates()).toEqual([["warning", "Tomorrow"], overdue]);
  });

  test("names the day in full on a page that stays as it was loaded, and may be printed", async () => {
    const tomorrow = Date.now() + 86_400_000;
    await openEditor([lineOf("by ", { type: "calendar", date: tomorrow })], { disableRealTime: true });
    const day = new Date(tomorrow).toLocaleDateString([], { dateStyle: "medium" });
    expect((await shown(".box-calendar")).textContent).toBe(day);
  });

  test("stays in one line with its icon", async () => {
    const e = await openEditor([lineOf("a ", { type: "calendar", date: Date.now(), time: true })]);
    e.block(0).style.width = "60px";
    expect((await shown(".box-calendar")).getClientRects()).toHaveLength(1);
  });

  test("widens its column by the date alone", async () => {
    const doc = createTableDoc(["a|b"], { colsWidth: [50, 50] });
    const [cell = ""] = doc.blocks[1]?.children ?? [];
    doc[cell] = [lineOf({ type: "calendar", date: Date.UTC(2025, 10, 28, 10), time: true })];
    const e = await openEditor(doc);
    expect((await shown(".box-calendar")).getClientRects().length).toBeGreaterThan(1);
    expect(cellAt(e, 0, 0).offsetWidth).toBeLessThan(150);
  });

  test("shows its panel to a reader, who can change nothing", async () => {
    await openEditor([lineOf({ type: "calendar", date: Date.now() })], { readonly: true });
    await userEvent.click(await shown(".box-calendar"));
    await expectFocusOn(".editor-calendar-box");
    expect((await shown(".calendar-check")).closest("[inert]")).not.toBeNull();
    await userEvent.keyboard("{Escape}");
    expect(document.querySelector(".editor-calendar-box")).toBeNull();
  });
});

describe("a click", () => {
  test.each([
    { box: { type: "mention", text: "Bob" }, callback: "onMentionClicked" },
    { box: { type: "tag", text: "ideas" }, callback: "onTagClicked" },
    { box: { type: "wiki-link", name: "Roadmap" }, callback: "onWikiLinkClicked" },
    { box: { type: "input", inputId: "name", inputType: "text", value: "x" }, callback: "onInputClicked" },
    { box: FILE, callback: "onFileClicked" },
    { box: FILE, callback: "onOpenOffice" },
  ])("on a $box.type selects it and reaches $callback", async ({ box, callback }) => {
    const heard = vi.fn();
    const e = await openEditor([lineOf("a ", box)], { callbacks: { [callback]: heard } });
    await userEvent.click(await shown(".inline-plugin > [class], .inline-plugin > img"));
    expect(heard).toHaveBeenCalledOnce();
    expect(e.lines()).toEqual([`a «⟦${box.type}⟧»`]);
  });

  test("on a file saves it under its name, as does the bar's button; an export links to it", async () => {
    const address = URL.createObjectURL(new Blob(["plan"]));
    const callbacks = { onBuildResourceUrl: () => address, onGetFileDownloadUrl: () => "https://example.com/f" };
    const e = await openEditor(["", "", lineOf(FILE)], { callbacks });
    const save = vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(() => {});
    await userEvent.click(await shown(".box-file"));
    await expect.poll(() => save.mock.contexts).toHaveLength(1);
    await e.select(0, 0);
    await userEvent.hover(await shown(".box-file img"));
    await page.getByRole("button", { name: "Download" }).click();
    await expect.poll(() => save.mock.contexts).toHaveLength(2);
    const link = save.mock.contexts[0] as HTMLAnchorElement;
    expect([link.download, await (await fetch(link.href)).text()]).toEqual(["plan.txt", "plan"]);
    expect(await fileBox.toStandardText?.(e.editor, { ...FILE, box: true, id: "f" })).toEqual([
      { insert: "plan.txt", attributes: { link: "https://example.com/f" } },
    ]);
  });

  test.each([
    { link: "https://example.com/", readonly: false, modifiers: [], opens: 0 },
    { link: "https://example.com/", readonly: false, modifiers: ["Control" as const], opens: 1 },
    { link: "https://example.com/", readonly: true, modifiers: [], opens: 1 },
    { link: " java\nscript:alert(1)", readonly: true, modifiers: [], opens: 0 },
  ])("on a picture that links to $link ($readonly, $modifiers) opens $opens", async ({ link, opens, ...how }) => {
    const open = vi.spyOn(window, "open").mockReturnValue(null);
    await openEditor([lineOf({ type: "image", src: PICTURE, link })], { readonly: how.readonly });
    await userEvent.click(await shown(".editor-box-image-link img"), { modifiers: how.modifiers });
    expect(open).toHaveBeenCalledTimes(opens);
  });

  test.each(["file:///etc/passwd", "data:text/html,<script>alert(1)</script>"])(
    "on a file at %s fetches nothing",
    async (src) => {
      const fetched = vi.spyOn(window, "fetch");
      await openEditor([lineOf({ ...FILE, src })]);
      await userEvent.click(await shown(".box-file"));
      expect([fetched.mock.calls, document.querySelector(".box-file a[href]")]).toEqual([[], null]);
    },
  );
});

test.each([
  { name: "markup", value: '"><iframe src="javascript:alert(1)"></iframe>' },
  { name: "the description of an element", value: { tag: "iframe", attributes: {}, children: [] } },
  { name: "a list", value: [{ text: { tag: "iframe", attributes: {}, children: [] } }, null] },
  { name: "a number beyond all dates", value: 1e300 },
])("$name in every field of every box stays data", async ({ value }) => {
  const names =
    "text name secondaryName linkId mentionId iconUrl date time reminder tex src invalid fileName width link";
  const fields = `${names} label value items classes placeholder inlineStyle`.split(" ").map((name) => [name, value]);
  const lines = Object.values(BOX_TYPE)
    .filter((type) => type !== BOX_TYPE.FAKE_CARET)
    .flatMap((type) =>
      (type === "input" ? ["text", "select", "checkbox"] : [""]).map((inputType) => ({ type, inputType })),
    )
    .map((kind) => lineOf("a", { ...Object.fromEntries(fields), ...kind, inputId: `id-${kind.inputType}` }));
  const e = await openEditor(lines, { callbacks: { onBuildResourceUrl: () => PICTURE } });
  await userEvent.click(await shown(".box-calendar"));
  await shown(".editor-calendar-box");
  expect(document.querySelector("iframe:not(.editor-render-frame)")).toBeNull();
  expect(e.editor.rootContainer().querySelectorAll(".editor-box-unknown")).toHaveLength(0);
  expect(e.editor.data().blocks).toEqual(lines);
  e.expectInStep();
});

describe("the editor's methods", () => {
  test("place boxes, and refuse an id that is taken", async () => {
    const e = await openEditor(["ab‸"]);
    const { editor } = e;
    editor.insertImageBox(PICTURE, 30);
    editor.insertSelect(e.block(0), 1, "pick", {
      inputId: "s",
      value: "2",
      items: [1, 2].map((n) => ({ value: n, text: n })),
    });
    editor.insertAnchorBox(e.block(0), 0);
    await editor.insertBox("br", null, {}, { disableAppendSpace: true });
    expect(() => editor.insertWikiLink(e.block(0), 0, "pick", {})).toThrow("box has already exists: pick");
    await expect(editor.insertBox("tag", "pick", {})).rejects.toThrow("box has already exists: pick");
    expect(e.lines()).toEqual(["⟦anchor⟧a⟦input⟧b⟦image⟧⟦br⟧‸"]);
    expect((await shown<HTMLSelectElement>("select")).value).toBe("2");
    expect((await shown(".editor-box-image img")).getAttributeNames()).toEqual(["src", "alt", "width"]);
  });

  test("fall back once on the last selection", async () => {
    const e = await openEditor(["a‸b"]);
    e.editor.saveSelectionState();
    for (const expected of [expect.objectContaining({ type: "tag" }), null]) {
      getSelection()?.removeAllRanges();
      expect(await e.editor.insertBox("tag", null, { text: "t" })).toEqual(expected);
    }
    expect(e.texts()).toEqual(["a⟦tag⟧ b"]);
  });

  test("change only links and form fields in a block that somebody has locked", async () => {
    const line = lineOf(
      { type: "wiki-link", id: "link", name: "old", secondaryName: "gone" },
      { type: "input", id: "field", inputId: "f", inputType: "text" },
      { type: "mention", id: "person", text: "Bob" },
    );
    const e = await openEditor([{ ...line, lock: LOCK }]);
    e.editor.updateBoxData("link", { name: "new", secondaryName: undefined });
    e.editor.updateBoxData("field", { value: "filled" });
    expect(() => e.editor.updateBoxData("person", { text: "Eve" })).toThrow("Access Denied");
    expect(storedBoxes(e)).toMatchObject([{ name: "new" }, { value: "filled" }, { text: "Bob" }]);
    expect(e.block(0).querySelector(".box-wiki-link [data-tooltip]")).toBeNull();
    e.expectInStep();
  });
});
