import { describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { expectSuggestions, lineOf, shown, storedBoxes, withSuggestions } from "../../../testing/boxes.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import type { EditorOptions } from "../../editor/EditorOptions.ts";

describe("a trigger", () => {
  test.each([
    { typed: "@bob", rows: ["Bob", "Bobbie Tables"], box: { type: "mention", text: "Bob", mentionId: "bob" } },
    { typed: "#to", rows: ["to read"], box: { type: "tag", text: "to read", iconUrl: "" } },
    {
      typed: "[[road",
      rows: ["Roadmap"],
      box: { type: "wiki-link", name: "Roadmap", linkId: "roadmap", secondaryName: "My notes" },
    },
  ])("$typed and Enter give a box and a space, in one undo step", async ({ typed, rows, box }) => {
    const e = await openEditor(["see ‸"], withSuggestions());
    await e.type(typed);
    await expectSuggestions(...rows);
    await e.press("Enter");
    await e.type("x");
    expect(e.lines()).toEqual([`see ⟦${box.type}⟧ x‸`]);
    expect(storedBoxes(e)).toMatchObject([box]);
    await e.press("Control+z", "Control+z");
    expect(e.editor.titleFromEditor()).toBe(`see ${typed}`);
  });

  test("inside a sentence looks only for what was typed, and tells the host of the mention", async () => {
    const callbacks = { onMentionCreated: vi.fn(), onMentionInserted: vi.fn() };
    const e = await openEditor(["ask‸about it"], withSuggestions({ callbacks }));
    await e.type("@car");
    await expectSuggestions("Carla");
    await userEvent.click(await shown(".suggest-item"));
    expect(e.lines()).toEqual(["ask⟦mention⟧ ‸about it"]);
    const [box] = storedBoxes(e);
    expect(callbacks.onMentionInserted).toHaveBeenCalledWith(e.editor, box, e.block(0), 3);
    expect(callbacks.onMentionCreated).toHaveBeenCalledWith(e.editor, box, await shown(".box-mention"));
  });

  test.each([
    { typed: "@car", row: "Carla" },
    { typed: "[[road", row: "Roadmap" },
  ])("$typed counts also behind a comma that has opened the menu", async ({ typed, row }) => {
    const e = await openEditor(["ask Ann ‸"], withSuggestions());
    await e.type("、");
    await shown(".quick-insert-item");
    await e.type(typed);
    await expectSuggestions(row);
  });

  test("follows deletions and compositions, and does not fall back on an earlier trigger", async () => {
    const e = await openEditor(["a@b and ‸"], withSuggestions());
    await e.type("@x");
    await expectSuggestions("No Match");
    await e.press("Backspace");
    await e.compose(["l", "li"], "李");
    await expectSuggestions("李雷");
    await e.press("Backspace", "Backspace");
    expect(e.editor.autoSuggest.isVisible()).toBe(false);
  });

  test.each<{ name: string; line?: string; typed: string; options: EditorOptions }>([
    { name: "without the host's list", typed: "#", options: { callbacks: { onGetTagItems: undefined } } },
    { name: "before a letter", line: "a ‸b", typed: "#", options: {} },
    { name: "switched off", typed: "@", options: { disableMentions: true } },
    { name: "of a date, switched off", typed: "/:d", options: { disableCalendar: true, disableQuickInsert: true } },
    { name: "of the menu, not switched on", typed: "+", options: { quickInsertMenuTrigger: { "/": true } } },
    { name: "that Markdown cannot hold", typed: "@", options: { markdownOnly: true } },
    { name: "in inline code", line: "`a‸b`", typed: "@", options: {} },
  ])("$name does nothing", async ({ line = "a ‸", typed, options }) => {
    const e = await openEditor([line], withSuggestions(options));
    await e.type(typed);
    expect([e.editor.autoSuggest.isVisible(), storedBoxes(e)]).toEqual([false, []]);
  });

  test("stays on in another editor of the page, where the host may draw the rows", async () => {
    await openEditor(["a"], { disableMentions: true });
    const onRenderAutoSuggestItem = (_: unknown, { text }: { text: string }) =>
      Object.assign(document.createElement("b"), { className: "own", textContent: text });
    const e = await openEditor(["‸"], withSuggestions({ callbacks: { onRenderAutoSuggestItem } }));
    await e.type("@ann");
    await expect.poll(() => document.querySelector(".suggest-item .own")?.textContent).toBe("Ann");
    await e.press("Enter");
    expect(e.block(0).querySelector(".box-mention.self")).not.toBeNull();
  });

  test("stays as text when the host cancels the mention", async () => {
    const e = await openEditor(["‸"], withSuggestions({ callbacks: { onMentionCreateData: () => null } }));
    await e.type("@ann");
    await expectSuggestions("Ann");
    await e.press("Enter");
    expect(e.lines()).toEqual(["@ann‸"]);
  });

  test("leaves in view what is typed, however many notes match", async () => {
    const notes = Array.from({ length: 40 }, (_, index) => ({ name: `Road ${index}`, linkId: String(index) }));
    const e = await openEditor(["‸"], { callbacks: { onGetWikiLinkItems: async () => notes } });
    e.block(0).style.marginTop = `${innerHeight / 2 - 60}px`;
    await e.type("[[road");
    await expectSuggestions(...notes.map(({ name }) => name));
    const line = e.block(0).getBoundingClientRect();
    const isClear = ({ top, bottom }: DOMRect) => bottom <= line.top || top >= line.bottom;
    await expect.poll(async () => isClear((await shown(".tippy-box")).getBoundingClientRect())).toBe(true);
  });

  test("is typed by the text command", async () => {
    const e = await openEditor(["a ‸"], withSuggestions());
    e.editor.executeTextCommand("wiki-link");
    await e.type("trav");
    await expectSuggestions("Travel plans");
    await e.press("Enter");
    expect(e.lines()).toEqual(["a ⟦wiki-link⟧ ‸"]);
  });
});

describe("typed without a choice", () => {
  test.each([
    ["a#new tag#b", "a⟦tag⟧b‸", { text: "new tag" }],
    ["[[ Big idea ]] b", "⟦wiki-link⟧ b‸", { name: "Big idea", linkId: "big idea" }],
    ["@13812345678 b", "⟦mention⟧ b‸", { text: "13812345678", mentionId: "" }],
    ["@a.b@example.com b", "⟦mention⟧ b‸", { text: "a.b@example.com" }],
    ["a # b#", "a # b#‸", undefined],
    ["## a", "## a‸", undefined],
    ["+ a", "- a‸", undefined],
  ])("%s gives %s", async (typed, line, box) => {
    const e = await openEditor(["‸"], withSuggestions());
    await e.type(typed);
    expect(e.lines()).toEqual([line]);
    expect(storedBoxes(e)).toMatchObject(box ? [box] : []);
    if (!typed.endsWith("#")) expect(e.editor.autoSuggest.isVisible()).toBe(false);
  });

  test.each(["]]", "#", "$"])("a closing %s swallows no box", async (closing) => {
    const opening = closing.replaceAll("]", "[");
    const e = await openEditor([lineOf(`${opening}a`, { type: "anchor" }, "b")], withSuggestions());
    await e.select(0, -1);
    await e.type(closing);
    expect(storedBoxes(e)).toMatchObject([{ type: "anchor" }]);
  });

  test("a link whose id comes late lands where it was typed", async () => {
    let answer = (_id: string) => {};
    const onCreateWikiLinkId = () => new Promise<string>((resolve) => (answer = resolve));
    const e = await openEditor(["‸"], { callbacks: { onCreateWikiLinkId } });
    await e.type("[[a]], more");
    e.editor.insertBlockText(e.block(0), 0, "first ");
    answer("id");
    await expect.poll(() => e.lines()).toEqual(["first ⟦wiki-link⟧, more‸"]);
  });
});

describe("the quick-insert menu", () => {
  test.each([
    { typed: "/bt2", rows: ["Heading 2"], lines: ["## text ‸"] },
    { typed: "+ToDO", rows: ["Todo"], lines: ["[ ] text ‸"] },
    { typed: "/quo", rows: ["Quote"], lines: ["> text ‸"] },
    { typed: "/fgx", rows: ["Line"], lines: ["text ", "<embed:hr>", "‸"] },
  ])("$typed acts in one undo step", async ({ typed, rows, lines }) => {
    const e = await openEditor(["text ‸"], withSuggestions());
    await e.type(typed);
    await expectSuggestions(...rows);
    await e.press("Enter");
    expect(e.lines()).toEqual(lines);
    await e.press("Control+z");
    expect(e.texts()).toEqual([`text ${typed}`]);
  });

  test.each([
    { typed: "h3\n", waits: true, after: ["### ‸"] },
    { typed: "h3\n", waits: false, after: ["### ‸"] },
    { typed: "\n", waits: false, after: ["# ‸"] },
  ])("takes an Enter that comes before the rows of $typed (the menu has opened: $waits)", async (quick) => {
    const e = await openEditor(["‸"], withSuggestions());
    await e.type("/");
    if (quick.waits) await shown(".quick-insert-item");
    await e.type(quick.typed);
    await expect.poll(() => e.lines()).toEqual(quick.after);
  });

  test.each([
    { line: "‸", keys: ["Enter"], after: ["# ‸"] },
    { line: "a⟦br⟧‸", keys: ["Enter"], after: ["# a⟦br⟧‸"] },
    { line: "a ‸", keys: ["ArrowDown", "Enter"], after: ["# a ‸"] },
    { line: "a ‸", keys: ["Enter"], after: ["a /", "‸"] },
    { line: "a‸", keys: ["Enter"], after: ["a/", "‸"] },
  ])("answers a bare sign in $line and $keys", async ({ line, keys, after }) => {
    const e = await openEditor([line], withSuggestions());
    await e.type("/");
    if (e.editor.autoSuggest.isVisible()) await shown(".quick-insert-item");
    await e.press(...keys);
    expect(e.lines()).toEqual(after);
  });

  test.each([
    { line: "80 km ‸", typed: "/h\n", after: ["80 km /h", "‸"] },
    { line: "she ‸", typed: "/he\n", after: ["she /he", "‸"] },
    { line: "Bakery ‸", typed: "+Co\n", after: ["Bakery +Co", "‸"] },
    { line: "text ‸", typed: "/code\n", after: ["text ", "<code>", ""] },
    { line: "text ‸", typed: "/hea\n", after: ["# text ‸"] },
  ])("behind other text takes $typed only for the name of an entry", async ({ line, typed, after }) => {
    const e = await openEditor([line], withSuggestions());
    await e.type(typed.charAt(0));
    await shown(".quick-insert-item");
    await e.type(typed.slice(1));
    await expect.poll(() => (after.includes("<code>") ? e.texts() : e.lines())).toEqual(after);
  });

  test("puts the caret into a new code block", async () => {
    const e = await openEditor(["‸"], withSuggestions());
    await e.type("/code");
    await expectSuggestions("Code");
    await e.type("\nx");
    expect(e.editor.getBlockData(e.block(0))).toMatchObject({ type: "code", code: "x" });
  });

  test.each(["Backspace", "Control+Backspace", "Control+z"])("closes when %s empties its line", async (key) => {
    const e = await openEditor(["‸"], withSuggestions());
    await e.type("/");
    await shown(".quick-insert-item");
    await e.press(key, "Enter");
    expect(e.lines()).toEqual(["", "‸"]);
  });

  test("closes when nothing matches, and leaves the text", async () => {
    const e = await openEditor(["‸"], withSuggestions());
    await e.compose(["、"], "、");
    await shown(".quick-insert-item");
    await e.type("zzz");
    await expect.poll(() => e.editor.autoSuggest.isVisible()).toBe(false);
    expect(e.lines()).toEqual(["、zzz‸"]);
  });

  test("sorts the host's entries in, and lets the host take an entry over", async () => {
    const onClick = vi.fn();
    const quickInsertMenus = [
      { id: "own", order: 150, text: "<b>bt</b>", data: { onClick, supportMarkdown: true } },
      { id: "rich", text: "bt too", data: {} },
    ];
    const onQuickInsertClicked = (_: unknown, { id }: { id: string }) => id === "h1";
    const options = { quickInsertMenus, markdownOnly: true, callbacks: { onQuickInsertClicked } };
    const e = await openEditor(["‸"], withSuggestions(options));
    for (const keys of [["Enter"], ["ArrowDown", "Enter"]]) {
      await e.type("/bt");
      await expectSuggestions("Heading 1", "<b>bt</b>", "Heading 2", "Heading 3", "Todo");
      await e.press(...keys);
      expect(e.lines()).toEqual(["‸"]);
    }
    expect(onClick).toHaveBeenCalledOnce();
  });
});
