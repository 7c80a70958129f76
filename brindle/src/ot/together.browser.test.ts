import { describe, expect, onTestFinished, test, vi } from "vitest";
import type { DocBlock } from "../../../commons/index.ts";
import type { TestEditor } from "../../testing/openEditor.ts";
import { clickOn, findShown, movePointer } from "../../testing/pointer.ts";
import { splitTextBlock } from "../blocks/text-element/splitTextBlock.ts";
import type { EditorError } from "../interface/errors.ts";
import { getSetAsideDocs } from "./offlineDocs.ts";
import { SharedNote } from "./testing/SharedNote.ts";

async function openBoth(lines: (string | DocBlock)[]) {
  const note = await SharedNote.create(lines);
  const [ann, bob] = [await note.open("ann"), await note.open("bob")];
  return { note, ann, bob, expectBoth: (expected: string[]) => note.expectEverywhere([ann, bob], expected) };
}

async function typeAt(editor: TestEditor, index: number, offset: number, text: string): Promise<void> {
  await editor.select(index, offset);
  await editor.type(text);
}

const findAll = ({ editor }: TestEditor, selector: string) => [
  ...editor.rootElement.querySelectorAll<HTMLElement>(selector),
];

describe("two editors of one note", () => {
  test("share text, structure and formats, and undo takes back only one's own", async () => {
    const { ann, bob, expectBoth } = await openBoth(["one", "two"]);
    await typeAt(ann, 0, -1, " more\n- item\n");
    await expectBoth(["one more", "- item", "- ", "two"]);
    await typeAt(bob, 3, 0, "## ");
    await bob.select(0, 0, 0, 3);
    await bob.press("Control+b");
    await expectBoth(["**one** more", "- item", "- ", "## two"]);

    await typeAt(ann, 3, -1, "A");
    await expectBoth(["**one** more", "- item", "- ", "## twoA"]);
    await typeAt(bob, 3, 0, "B");
    await expectBoth(["**one** more", "- item", "- ", "## BtwoA"]);
    await ann.select(3, -1);
    await ann.press("Control+z");
    await expectBoth(["**one** more", "- item", "- ", "## Btwo"]);
  });

  test("keep the caret with its text while the other changes, converts and deletes its block", async () => {
    const { ann, bob } = await openBoth(["first", "second"]);
    await bob.select(1, 3);
    ann.editor.insertBlockText(ann.block(1), 0, "the ");
    await expect.poll(() => bob.lines()).toEqual(["first", "the sec‸ond"]);
    ann.editor.replaceBlock(
      ann.block(1),
      { ...ann.editor.getBlockData(ann.block(1)), heading: 2 },
      { focusToBlock: false },
    );
    await expect.poll(() => bob.lines()).toEqual(["first", "## the sec‸ond"]);
    ann.editor.doc?.deleteObject("blocks", 1).catch(console.error);
    await expect.poll(() => bob.lines()).toEqual(["first‸"]);
  });

  test("go on writing where their last words are when the other splits and joins the lines", async () => {
    const { ann, bob, expectBoth } = await openBoth(["one two three"]);
    await bob.select(0, -1);
    splitTextBlock(ann.block(0), 4);
    await expect.poll(() => bob.lines()).toEqual(["one ", "two three‸"]);
    await bob.type("!");
    await expectBoth(["one ", "two three!"]);
    await bob.select(1, 3);
    ann.editor.insertBlockText(ann.block(0), 4, "two three!");
    ann.editor.deleteBlock(ann.block(1), { localAction: true });
    await expect.poll(() => bob.lines()).toEqual(["one two‸ three!"]);

    await bob.select(0, 4, 0, 7);
    splitTextBlock(ann.block(0), 4);
    await expect.poll(() => bob.lines()).toEqual(["one ", "«two» three!"]);
    ann.editor.insertBlockText(ann.block(0), 4, "two three!");
    ann.editor.deleteBlock(ann.block(1), { localAction: true });
    await expect.poll(() => bob.lines()).toEqual(["one «two» three!"]);

    splitTextBlock(ann.block(0), 4);
    await expect.poll(() => bob.lines()).toEqual(["one ", "«two» three!"]);
    ann.editor.insertBlockText(ann.block(0), 4, "and two three!");
    ann.editor.deleteBlock(ann.block(1), { localAction: true });
    await expect.poll(() => bob.lines()).toEqual(["one and «two» three!"]);
  });

  test("come back to their words from a field that has had the page's selection meanwhile", async () => {
    const { ann, bob, expectBoth } = await openBoth(["title", "one two three", "last"]);
    const field = document.body.appendChild(document.createElement("input"));
    onTestFinished(() => field.remove());
    const leave = async (offset: number, changeMeanwhile: () => void, expected: string[]) => {
      bob.editor.rootContainer().focus();
      await bob.select(1, offset);
      field.focus();
      changeMeanwhile();
      await expectBoth(expected);
      bob.editor.rootContainer().focus();
    };
    await leave(7, () => ann.editor.insertBlockText(ann.block(1), 0, "and "), ["title", "and one two three", "last"]);
    expect(bob.lines()).toEqual(["title", "and one two‸ three", "last"]);
    await leave(11, () => splitTextBlock(ann.block(1), 8), ["title", "and one ", "two three", "last"]);
    expect(bob.lines()).toEqual(["title", "and one ", "two‸ three", "last"]);
    await leave(3, () => ann.editor.deleteBlock(ann.block(1), { localAction: true }), ["title", "two three", "last"]);
    await expect.poll(() => bob.lines()).toEqual(["title", "‸two three", "last"]);
    // An editor takes the selection first, and then the focus.
    await bob.select(1, 3);
    ann.editor.focus();
    bob.editor.rootContainer().focus();
    expect(bob.lines()).toEqual(["title", "two‸ three", "last"]);
  });

  test("go on writing in the line that their words get when the other deletes theirs", async () => {
    const { ann, bob, expectBoth } = await openBoth(["one", "two", "three"]);
    ann.editor.setOffline(true);
    ann.editor.deleteBlock(ann.block(1), { localAction: true });
    await bob.select(1, -1);
    await bob.type(" m");
    ann.editor.setOffline(false);
    await expectBoth(["one", "m", "three"]);
    await bob.type("ilk");
    await expectBoth(["one", "milk", "three"]);
  });

  test.each([
    { name: "at a caret", to: 2, result: "Xab你cd" },
    { name: "over a selection", to: 3, result: "Xab你d" },
  ])("let an input method compose $name while the other types in that block", async ({ to, result }) => {
    const { ann, bob, expectBoth } = await openBoth(["abcd"]);
    await bob.select(0, 2, 0, to);
    await bob.compose(["n"]);
    ann.editor.doc?.submitRichTextBlockOps("blocks", 0, [{ insert: "X" }]).catch(console.error);
    ann.editor.redrawDocument();
    await expect.poll(() => bob.stored(0).text?.[0]?.insert).toBe("Xabcd");
    await bob.compose(["ni"], "你");
    await expectBoth([result]);
  });

  test("keep the view still when blocks appear above it, and when some go together with its first line", async () => {
    const { ann, bob } = await openBoth(Array.from({ length: 200 }, (_, index) => `line ${index}`));
    bob.editor.editorElement.style.cssText += "; position: fixed; top: 0; background: white; overflow-anchor: none";
    const watched = bob.block(60);
    watched.scrollIntoView();
    const { top } = watched.getBoundingClientRect();
    for (let count = 0; count < 3; count++) ann.editor.insertTextBlock(ann.editor.rootContainer(), 1, "new");
    await expect.poll(() => bob.texts().length).toBe(203);
    expect(watched.getBoundingClientRect().top).toBeCloseTo(top, 0);

    const next = bob.block(64);
    const nextTop = next.getBoundingClientRect().top;
    await ann.select(40, 0, 63, 7);
    await ann.press("Delete");
    await expect.poll(() => bob.texts().length).toBe(180);
    expect(next.getBoundingClientRect().top).toBeCloseTo(nextTop, 0);

    // All that is on show goes: what followed it closes up.
    const following = bob.block(141);
    await ann.select(40, 0, 140, 8);
    await ann.press("Delete");
    await expect.poll(() => bob.texts().length).toBe(80);
    expect(following.getBoundingClientRect().top).toBeGreaterThanOrEqual(0);
    expect(following.getBoundingClientRect().bottom).toBeLessThan(innerHeight);

    // Behind another tab no point of the window leads to the note either.
    const followingTop = following.getBoundingClientRect().top;
    bob.editor.editorElement.style.visibility = "hidden";
    ann.editor.insertTextBlock(ann.editor.rootContainer(), 1, "new");
    await expect.poll(() => bob.texts().length).toBe(81);
    expect(following.getBoundingClientRect().top).toBeCloseTo(followingTop, 0);
  });

  test("keep the toolbar over their words when the other adds a line above them, but not from under the pointer", async () => {
    const { ann, bob } = await openBoth(["a", "b", "c", "one two"]);
    await ann.select(3, 4, 3, 7);
    ann.editor.updateTextToolbar(true);
    const bar = (await findShown('[aria-label="Bold"]')).closest("[data-tippy-root]") ?? expect.unreachable();
    const line = ann.block(3);
    const readGap = () => line.getBoundingClientRect().top - bar.getBoundingClientRect().top;
    const gap = readGap();
    const addLine = () =>
      bob.editor.insertTextBlock(bob.editor.rootContainer(), 0, "new", null, { focusToBlock: false });
    // Who has just double-clicked the word, on which the bar then comes down.
    await movePointer(line);
    for (const count of [5, 6, 7]) {
      addLine();
      await expect.poll(() => ann.texts()).toHaveLength(count);
      await expect.poll(readGap).toBeCloseTo(gap);
      await ann.settle();
    }

    await movePointer(bar);
    const { top } = bar.getBoundingClientRect();
    addLine();
    await expect.poll(() => ann.texts()).toHaveLength(8);
    await ann.settle();
    expect(bar.getBoundingClientRect().top).toBe(top);
  });

  test("draw the page anew when an edit finds it out of step with the document", async () => {
    const note = await SharedNote.create(["one", "two"]);
    const ann = await note.open("ann");
    await ann.editor.doc?.insertBlocks("blocks", 0, [{ id: "_unseen", type: "text", text: [{ insert: "zero" }] }]);
    expect(() => ann.editor.insertBlockText(ann.block(0), 0, "x")).toThrow("different blocks");
    await note.expectEverywhere([ann], ["zero", "one", "two"]);
  });

  test("draw the page anew when it cannot follow an operation", async () => {
    const { ann, bob, expectBoth } = await openBoth(["one", "two"]);
    bob.block(1).remove();
    await typeAt(ann, 1, -1, "!");
    await expectBoth(["one", "two!"]);
  });
});

describe("after a time apart", () => {
  test("both people's work is there, also in a block that one converted and in a field that both set", async () => {
    const { ann, bob, expectBoth } = await openBoth(["alpha", "beta", "gamma", "delta"]);
    bob.editor.setOffline(true);
    await typeAt(bob, 0, -1, " bob");
    await typeAt(bob, 1, 0, "## ");
    await typeAt(bob, 1, -1, "!");
    await typeAt(bob, 2, -1, " kept without its block");
    await typeAt(bob, 3, -1, "\nlast");
    await typeAt(ann, 0, 0, "- ann ");
    await typeAt(ann, 1, 0, "# ");
    ann.editor.deleteBlock(ann.block(2), { localAction: true });
    await expect.poll(() => ann.editor.isDirty()).toBe(false);
    expect(bob.editor.isDirty()).toBe(true);

    bob.editor.setOffline(false);
    await expectBoth(["- ann alpha bob", "## beta!", "kept without its block", "delta", "last"]);
    await expect.poll(() => bob.editor.isDirty()).toBe(false);
  });

  test("a note whose last two blocks were deleted by one person each has a line to write in", async () => {
    const { ann, bob } = await openBoth(["one", "two"]);
    bob.editor.setOffline(true);
    ann.editor.deleteBlock(ann.block(0), { localAction: true });
    bob.editor.deleteBlock(bob.block(1), { localAction: true });
    await expect.poll(() => ann.editor.isDirty()).toBe(false);
    bob.editor.setOffline(false);
    await expect.poll(() => [...new Set([...ann.texts(), ...bob.texts()])]).toEqual([""]);
    expect(bob.texts()).not.toEqual([]);
  });

  test("words typed at neighbouring places stand side by side, also where they begin alike", async () => {
    const { ann, bob, expectBoth } = await openBoth(["one,two", "see", "aabb", "a cat"]);
    bob.editor.setOffline(true);
    await typeAt(bob, 0, 3, ",and");
    await typeAt(bob, 1, 1, "een s");
    await bob.select(2, 1);
    await bob.press("Delete");
    await typeAt(ann, 0, 4, "not ");
    await typeAt(ann, 1, 2, "<>");
    await typeAt(ann, 2, 1, "<>");
    for (const [e, word] of [
      [ann, "camel"],
      [bob, "cow"],
    ] as const) {
      await e.select(3, 2, 3, 5);
      await e.type(word);
    }
    await expect.poll(() => ann.editor.isDirty()).toBe(false);
    bob.editor.setOffline(false);
    await expectBoth(["one,and,not two", "seen se<>e", "a<>bb", "a camelcow"]);
  });

  test("a caret stays with its writer's last letter, whatever others have written there and elsewhere", async () => {
    const { ann, bob, expectBoth } = await openBoth(["ab"]);
    await typeAt(bob, 0, -1, "x");
    await expectBoth(["abx"]);
    bob.editor.setOffline(true);
    ann.editor.insertBlockText(ann.block(0), 0, "A");
    ann.editor.insertBlockText(ann.block(0), 4, "y");
    await expect.poll(() => ann.editor.isDirty()).toBe(false);
    bob.editor.setOffline(false);
    await expect.poll(() => bob.lines()).toEqual(["Aabx‸y"]);
  });

  test("a word that is typed on without a network is not torn by what another adds to the line", async () => {
    const { ann, bob, expectBoth } = await openBoth(["on "]);
    await typeAt(bob, 0, -1, "Wedn");
    await expectBoth(["on Wedn"]);
    bob.editor.setOffline(true);
    await bob.type("esday");
    await typeAt(ann, 0, -1, " bring the list.");
    await expect.poll(() => ann.editor.isDirty()).toBe(false);
    bob.editor.setOffline(false);
    await expectBoth(["on Wednesday bring the list."]);
  });

  test("a repair made offline keeps what others wrote meanwhile, and the edits before and after it", async () => {
    const { ann, bob, expectBoth } = await openBoth(["text"]);
    bob.editor.setOffline(true);
    await typeAt(bob, 0, -1, "1");
    await bob.editor.otClient.recreateDoc(bob.editor.data());
    await bob.type("2");
    await typeAt(ann, 0, 0, "A");
    await expect.poll(() => ann.editor.isDirty()).toBe(false);
    bob.editor.setOffline(false);
    await expectBoth(["Atext12"]);
  });

  test("two windows of one browser follow each other without a network and send each edit once", async () => {
    const note = await SharedNote.create(["text"]);
    const [first, second] = [await note.open("ann", { offline: true }), await note.open("ann", { offline: true })];
    await typeAt(first, 0, 0, "1 ");
    await typeAt(second, 0, -1, " 2");
    await expect.poll(() => [first.texts(), second.texts()]).toEqual([["1 text 2"], ["1 text 2"]]);
    first.editor.setOffline(false);
    second.editor.setOffline(false);
    await note.expectEverywhere([first, second], ["1 text 2"]);
  });

  test("a first token that the service refuses is replaced by a fresh one", async () => {
    const note = await SharedNote.create(["text"]);
    const ann = await note.open("ann", {}, { token: "stale" });
    await typeAt(ann, 0, -1, "!");
    await note.expectEverywhere([ann], ["text!"]);
  });
});

describe("presence", () => {
  test("shows the other's caret and selection with name and colour until they leave", async () => {
    const { ann, bob } = await openBoth(["some words here", "and more"]);
    await typeAt(ann, 0, 4, "!");
    await expect
      .poll(() => findAll(bob, ".editor-remote-caret.active").map((bar) => bar.dataset.userName))
      .toEqual(["ann"]);
    const [bar] = findAll(bob, ".editor-remote-caret");
    const probe = document.createElement("i");
    probe.style.color = bob.editor.getOnlineUserColor(ann.editor.auth.userId, "flag");
    expect(bar?.style.backgroundColor).toBe(probe.style.color);
    const leftIn = ({ editor }: TestEditor, rect?: DOMRect) =>
      (rect?.left ?? 0) - editor.rootElement.getBoundingClientRect().left;
    const ownCaret = document.getSelection()?.getRangeAt(0).getBoundingClientRect();
    // The text and the caret travel apart, and the bar is drawn anew for each.
    await expect.poll(() => bob.texts()).toEqual(["some! words here", "and more"]);
    const shownCaret = () => findAll(bob, ".editor-remote-caret")[0]?.getBoundingClientRect();
    await expect.poll(() => Math.abs(leftIn(bob, shownCaret()) - leftIn(ann, ownCaret))).toBeLessThan(2);

    await ann.select(0, 6, 1, 3);
    await expect
      .poll(() => findAll(bob, ".editor-remote-caret").map((end) => end.dataset.remoteCaretType))
      .toEqual(["start", "end"]);
    expect(findAll(bob, ".editor-remote-caret-mask")).toHaveLength(2);

    ann.editor.destroy();
    await expect.poll(() => findAll(bob, ".editor-remote-caret, .editor-remote-caret-mask, .fake-caret")).toEqual([]);
  });

  test("of somebody with two devices ends with the one that has left", async () => {
    const { note, ann: desktop, bob } = await openBoth(["one", "two"]);
    const laptop = await note.open("ann");
    const shownTo = (editor: TestEditor) => () => findAll(editor, ".editor-remote-caret").length;
    await typeAt(desktop, 0, 1, "!");
    for (const other of [laptop, bob]) await expect.poll(shownTo(other)).toBe(1);
    desktop.editor.destroy();
    for (const other of [laptop, bob]) await expect.poll(shownTo(other)).toBe(0);

    await typeAt(laptop, 1, 1, "!");
    await expect.poll(shownTo(bob)).toBe(1);
    const phone = await note.open("ann");
    await expect.poll(shownTo(phone)).toBe(1);
    const caretsGiven = vi.spyOn(bob.editor.presence.remoteCaretPos, "setCaretPos");
    phone.editor.destroy();
    await expect.poll(() => caretsGiven.mock.calls.length).toBe(1);
    await expect.poll(shownTo(bob)).toBe(1);
  });

  test("does not get in the way of keys and clicks at the place of the other's caret", async () => {
    const { ann, bob, expectBoth } = await openBoth(["abcd", ""]);
    await ann.select(0, 2);
    await expect.poll(() => findAll(bob, ".editor-remote-caret")).toHaveLength(1);
    // Searches, links and comments take their words from the page.
    expect(bob.block(0).querySelector(".text-element")?.textContent).toBe("abcd");
    await bob.select(1, 0);
    for (const bar of findAll(bob, ".editor-remote-caret")) await clickOn(bar);
    expect(bob.lines()).toEqual(["ab‸cd", ""]);
    await bob.select(0, 1);
    await bob.press("ArrowRight", "ArrowRight");
    expect(bob.lines()).toEqual(["abc‸d", ""]);
    await bob.press("Backspace", "Backspace", "x");
    await expectBoth(["axd", ""]);

    await ann.select(1, 0);
    await expect.poll(() => bob.block(1).querySelector(".fake-caret")).not.toBeNull();
    expect(bob.block(1).offsetHeight).toBe(ann.block(1).offsetHeight);
    await typeAt(bob, 1, 0, "y");
    await expectBoth(["axd", "y"]);
  });

  test("a held block is locked for those who come later, and free when its holder leaves", async () => {
    const note = await SharedNote.create(["held", "free"]);
    const ann = await note.open("ann");
    ann.editor.exclusiveBlock(ann.block(0));
    const bob = await note.open("bob");
    const writable = () => [0, 1].map((index) => bob.editor.isBlockWritable(bob.block(index)));
    await expect.poll(writable).toEqual([false, true]);
    expect(bob.block(0).dataset.userName).toBe("ann");
    ann.editor.destroy();
    await expect.poll(writable).toEqual([true, true]);
  });

  test("a host's message arrives once, however many people join afterwards", async () => {
    const note = await SharedNote.create(["text"]);
    const onCustomMessage = vi.fn();
    const [ann] = [await note.open("ann"), await note.open("bob", { callbacks: { onCustomMessage } })];
    ann.editor.postCustomMessage("first");
    await note.open("reader");
    await expect.poll(() => ann.editor.getOnlineUsers()).toHaveLength(3);
    ann.editor.postCustomMessage("second");
    await expect.poll(() => onCustomMessage.mock.calls.map((call) => call[1] as unknown)).toEqual(["first", "second"]);
  });
});

describe("a reader", () => {
  test("sees all and changes nothing, not even by going round the editor", async () => {
    const note = await SharedNote.create(["text"]);
    const [ann, reader] = [await note.open("ann"), await note.open("reader")];
    await typeAt(reader, 0, 0, "no");
    await typeAt(ann, 0, -1, "!");
    await note.expectEverywhere([ann, reader], ["text!"]);

    await reader.editor.doc?.submitRichTextBlockOps("blocks", 0, [{ insert: "forced " }]);
    reader.editor.redrawDocument();
    expect(reader.texts()).toEqual(["forced text!"]);
    await note.expectEverywhere([reader, ann], ["text!"]);
  });

  test("who was away while an encrypted text got its password goes on with the note", async () => {
    const secret = { id: "_secret", type: "embed", embedType: "encrypt-text", embedData: { id: "own" } };
    const note = await SharedNote.create(["text", secret]);
    const ownerId = note.team.userIdOf("bob");
    const bob = await note.open("bob");
    const update = (fields: object) =>
      bob.editor.updateBlockData(bob.block(1), { ...secret, embedData: { id: "own", ownerId, ...fields } });
    update({ realText: "p" });
    await expect.poll(async () => JSON.stringify(await note.onServer())).toContain('"p"');
    const reader = await note.openHere("reader");
    await note.expectSynced(reader.editor);
    reader.editor.destroy();
    update({ realText: "pin" });
    await expect.poll(async () => JSON.stringify(await note.onServer())).toContain("pin");
    update({ realText: "0123", hasPassword: true });
    await bob.select(0, 0, 0, 4);
    await bob.type("other");
    await expect.poll(async () => JSON.stringify(await note.onServer())).toContain("other");

    const back = await note.openHere("reader");
    await note.expectSynced(back.editor);
    expect(JSON.stringify(back.editor.data())).toContain("0123");
    expect(await getSetAsideDocs(note.team.userIdOf("reader"))).toEqual([]);
  });

  test("who has become a writer loses nothing to the token of before", async () => {
    const note = await SharedNote.create(["text"]);
    const { token } = await note.auth("reader");
    const bob = await note.open("bob", {}, { token, userId: (await note.auth("reader")).userId });
    bob.editor.insertBlockText(bob.block(0), 4, "!");
    await note.expectEverywhere([bob], ["text!"]);
  });

  test("who gets the right to write back goes on in the same editor", async () => {
    const note = await SharedNote.create(["text"]);
    const { kbGuid, post, userIdOf } = note.team;
    const setRole = (userGroup: number) =>
      post("ann", "/as/groups/add_users", { kbGuid, users: [{ userId: userIdOf("carl"), userGroup }] });
    const carl = await note.open("carl");
    await setRole(1000);
    await typeAt(carl, 0, -1, "!");
    await expect.poll(() => carl.editor.isReadOnly()).toBe(true);
    await setRole(50);
    carl.editor.setReadOnly(false);
    await expect.poll(() => carl.texts()).toEqual(["text"]);
    await typeAt(carl, 0, -1, "?");
    await note.expectEverywhere([carl], ["text?"]);
  });

  test("who asked for no updates is shown nobody's caret, which would end up in an export", async () => {
    const note = await SharedNote.create(["text"]);
    const onCustomMessage = vi.fn();
    const bob = await note.open("bob", { readonly: true, disableRealTime: true, callbacks: { onCustomMessage } });
    const [ann, witness] = [await note.open("ann"), await note.open("bob")];
    await ann.select(0, 2);
    await expect.poll(() => findAll(witness, ".editor-remote-caret")).not.toEqual([]);
    await ann.editor.doc?.broadcastMessage({ type: "custom", data: "after the caret" });
    await expect.poll(() => onCustomMessage).toHaveBeenCalled();
    expect(bob.editor.presence.remoteCaretPos.carets).toEqual([]);
  });

  test("who asked for no updates catches up on becoming a writer", async () => {
    const note = await SharedNote.create(["text"]);
    const [ann, bob] = [await note.open("ann"), await note.open("bob", { readonly: true, disableRealTime: true })];
    await typeAt(ann, 0, -1, "!");
    await expect.poll(() => bob.stored(0).text).toEqual([{ insert: "text!" }]);
    expect(bob.block(0).textContent).toBe("text");
    bob.editor.setReadOnly(false);
    expect(bob.texts()).toEqual(["text!"]);
  });
});

describe("the whole document", () => {
  test("is replaced on every page when somebody goes back to a version", async () => {
    const note = await SharedNote.create(["old"]);
    const onRevertVersion = vi.fn();
    const [ann, bob] = [await note.open("ann"), await note.open("bob", { callbacks: { onRevertVersion } })];
    const { version } = await ann.editor.createVersion("kept", true);
    await typeAt(bob, 0, -1, " and new");
    await note.expectEverywhere([ann, bob], ["old and new"]);
    expect(await ann.editor.getVersions()).toMatchObject([{ version: -1 }, { version, tag: "kept", published: true }]);
    const { doc, ops } = await ann.editor.getVersionOps(-1);
    expect([doc.blocks[0]?.text, ops[0]?.meta?.createdBy?.displayName]).toEqual([[{ insert: "old" }], "bob"]);

    await ann.editor.revertVersion(version);
    await note.expectEverywhere([ann, bob], ["old"]);
    expect(onRevertVersion.mock.lastCall?.[1]).toMatchObject({ displayName: "ann" });
    await typeAt(bob, 0, -1, " again");
    await note.expectEverywhere([ann, bob], ["old again"]);
  });

  test.each([
    { line: 1, lines: ["title", "!one"] },
    { line: 2, lines: ["title", "one!"] },
  ])("may lack line $line then: who writes there goes on beside it, never in the title", async ({ line, lines }) => {
    const note = await SharedNote.create(["title", "one"]);
    const [ann, bob] = [await note.open("ann"), await note.open("bob")];
    const { version } = await ann.editor.createVersion("", false);
    bob.editor.insertTextBlock(bob.editor.rootContainer(), line, "new");
    await note.expectEverywhere([ann, bob], ["title", "one"].toSpliced(line, 0, "new"));
    await bob.select(line, 1);
    await ann.editor.revertVersion(version);
    await note.expectEverywhere([bob, ann], ["title", "one"]);
    await bob.type("!");
    await note.expectEverywhere([bob, ann], lines);
  });

  test("is created by the first editor that opens it, unless that is forbidden", async () => {
    const note = await SharedNote.create();
    await expect(note.open("bob", { disableAutoCreateDoc: true })).rejects.toMatchObject({ code: "DocNotExists" });
    const onCreatedOnlineDoc = vi.fn();
    const ann = await note.open("ann", { titleInEditor: true, initTitle: "Plan", callbacks: { onCreatedOnlineDoc } });
    await expect.poll(() => onCreatedOnlineDoc).toHaveBeenCalledOnce();
    await note.expectEverywhere([ann, await note.open("bob")], ["# Plan", ""]);
  });

  test("cannot be opened without a network on a device that has never had it", async () => {
    const note = await SharedNote.create(["text"]);
    await expect(note.open("bob", { offline: true })).rejects.toThrow("no local doc, cannot fetch remote doc");
  });

  test("is loaded again, with what was typed before, after an edit that does not fit", async () => {
    const note = await SharedNote.create(["text"]);
    const errors: unknown[] = [];
    const ann = await note.open("ann", {
      callbacks: { onError: (_, error) => errors.push((error as EditorError).code) },
    });
    ann.editor.insertBlockText(ann.block(0), 4, "!");
    await expect(ann.editor.doc?.deleteObject("blocks", 7)).rejects.toThrow("does not fit");
    await expect.poll(() => errors).toEqual(["WriteConflictError"]);
    await expect.poll(() => ann.editor.loaded).toBe(true);
    await note.expectEverywhere([ann], ["text!"]);
  });
});
