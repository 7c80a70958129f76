import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { expectFocusOn, expectSuggestions, lineOf, shown, storedBoxes, withSuggestions } from "../../testing/boxes.ts";
import { SharedNote } from "./testing/SharedNote.ts";

async function openBoth(content: Parameters<typeof SharedNote.create>[0]) {
  const note = await SharedNote.create(content);
  const [ann, bob] = [await note.open("ann", withSuggestions()), await note.open("bob")];
  const expectBoth = (...texts: string[]) => expect.poll(() => [ann.texts(), bob.texts()]).toEqual([texts, texts]);
  const bobWrites = (offset: number, text: string) => bob.editor.insertBlockText(bob.block(0), offset, text);
  return { ann, bob, expectBoth, bobWrites };
}

test("a mention is chosen while another user writes before and behind it", async () => {
  const { ann, expectBoth, bobWrites } = await openBoth(["ask  today"]);
  await ann.select(0, 4);
  await ann.type("@c");
  await expectBoth("ask @c today");
  bobWrites(0, "please ");
  bobWrites(-1, "!");
  await expectBoth("please ask @c today!");
  await ann.type("ar");
  await expectSuggestions("Carla");
  await ann.press("Enter");
  await expectBoth("please ask ⟦mention⟧  today!");
});

test("a formula is uploaded and shown to both; its field outlives another user's edits", async () => {
  const { ann, bob, expectBoth, bobWrites } = await openBoth([""]);
  await ann.select(0, 0);
  await ann.type("$a+b$");
  await expectBoth("⟦math⟧");
  await expect.poll(() => bob.block(0).querySelector(".box-math > svg")).not.toBeNull();
  await expect.poll(() => storedBoxes(bob)[0]?.src).toBeTruthy();
  const picture = await fetch(bob.editor.buildResourceUrl(String(storedBoxes(bob)[0]?.src), null, { withToken: true }));
  expect(await picture.text()).toMatch(/^<svg/);

  await userEvent.click(await shown(".box-math"));
  await expectFocusOn(".mathjax-editor");
  bobWrites(0, "sum ");
  await expectBoth("sum ⟦math⟧");
  await ann.type("+c");
  await expect.poll(() => storedBoxes(bob)[0]?.tex).toBe("a+b+c");
  await expectFocusOn(".mathjax-editor");
});

test("the date panel keeps what another user sets meanwhile, and takes the box's deletion", async () => {
  const { ann, bob, expectBoth } = await openBoth([lineOf("by ", { type: "calendar", id: "due", date: 1000 })]);
  await userEvent.click(await shown(".box-calendar"));
  await expectFocusOn(".editor-calendar-box *");
  bob.editor.updateBoxData("due", { date: 2000 });
  await expect.poll(() => storedBoxes(ann)[0]?.date).toBe(2000);
  await page.getByText("Remind:").click();
  await expect.poll(() => storedBoxes(bob)).toMatchObject([{ date: 2000, reminder: "no-time-1day" }]);
  bob.editor.deleteBlockText(bob.block(0), 3, 4);
  await expectBoth("by ");
  await page.getByText("Remind:").click();
  await expectBoth("by ");
});

test("the current match stays the same one while another user adds matches", async () => {
  const { ann, expectBoth, bobWrites } = await openBoth(["a cat, a cat"]);
  await ann.select(0, 7);
  await ann.press("Control+h");
  // At once: after a slow key, the search for "c" would show the same count while the one for "cat" still waits.
  await page.getByPlaceholder("Find text in document").fill("cat");
  await expect.element(page.getByText("2/2")).toBeVisible();
  bobWrites(0, "cats: ");
  await expect.element(page.getByText("3/3")).toBeVisible();
  await page.getByPlaceholder("Replace to").fill("dog");
  await page.getByRole("button", { name: "Replace", exact: true }).click();
  await expectBoth("cats: a cat, a dog");
});
