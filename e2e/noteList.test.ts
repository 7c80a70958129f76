import { expect, inject, onTestFinished, test } from "vitest";
import { expectNoAxeFindingsInBothThemes } from "./testing/expectNoAxeFindings.ts";
import { syncNow } from "./testing/leftPane.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import { NoteListPane } from "./testing/noteList.ts";
import { editAtEnd, noteLines } from "./testing/notes.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { type Credentials, postToServer, signIn } from "./testing/signIn.ts";

const serverUrl = inject("serverUrl");

const PLAN = "Spring release plan";
const LISBON = "Five days in Lisbon";
const REVIEW = "Design review: the new sidebar";
const BREAD = "Sourdough that works on weekdays";

interface Seeded extends Credentials {
  kbGuid: string;
}

/** Four notes, in this order; the first is co-edited. */
function seed(teams = false): Promise<Seeded> {
  return postToServer<Seeded>("/test/seed", { notes: 4, coEdited: 1, teams });
}

async function openList(account: Credentials, url = serverUrl): Promise<NoteListPane> {
  const client = await openBrowserClient(url, { viewport: { width: 1280, height: 1000 } });
  onTestFinished(() => client.dispose());
  await signIn(client.page, account);
  const list = new NoteListPane(client.page);
  // Before the first sync has ended the server answers for the list, so the count alone says nothing.
  await syncNow(client.page);
  await expect.poll(() => list.countText()).toBe("4 notes");
  return list;
}

/** Syncs until the reading holds: the other side's upload may still be under way. */
function afterSync<T>(list: NoteListPane, read: () => Promise<T>) {
  return expect.poll(() => list.syncNow().then(read), { interval: 500 });
}

test("notes that are filed, marked, pinned and duplicated here show so on a second client", async () => {
  const account = await seed();
  const [here, there] = await Promise.all([openList(account), openList(account)]);
  const { page } = here;

  await here.row(LISBON).click();
  await page.keyboard.press("Control+Shift+2");
  await page.keyboard.press("Shift+ArrowDown");
  await expect.poll(() => here.selectedTitles()).toEqual([LISBON, REVIEW]);

  // Inside the selection a command takes all of it. The colours are reached by keys too.
  await page.keyboard.press("ContextMenu");
  await here.menuEntry("Add Color Mark").press("ArrowRight");
  await page.getByRole("menuitemcheckbox", { name: "Purple" }).press("Enter");
  await page.getByRole("menuitemcheckbox", { name: "Purple", checked: true }).waitFor();
  expect(await here.menuEntry("Set Top").count()).toBe(0);
  await here.menuEntry("Move To").click();
  const places = page.getByRole("dialog", { name: "Move To" });
  await places.getByText("Travel").click();
  await places.getByRole("button", { name: "Move", exact: true }).click();
  await here.row(REVIEW).getByText("/Travel/").waitFor();
  await page.keyboard.press("ContextMenu");
  await here.menuEntry("Move To").press("Enter");
  await places.getByRole("treeitem").first().and(page.locator(":focus")).waitFor();
  await page.keyboard.press("j");
  await page.keyboard.press("Enter");

  // Outside it, the clicked row alone.
  await here.command(BREAD, "Set Top");
  await expect.poll(() => here.titles()).toEqual([BREAD, PLAN, LISBON, REVIEW]);
  expect(await here.selectedTitles()).toEqual([LISBON, REVIEW]);

  for (const title of [PLAN, LISBON]) {
    await here.command(title, "Duplicate Note");
    await expect.poll(() => here.selectedTitles()).toEqual([`[Duplicate] ${title}`]);
  }

  await afterSync(there, () => there.titles()).toEqual([
    BREAD,
    `[Duplicate] ${LISBON}`,
    `[Duplicate] ${PLAN}`,
    PLAN,
    LISBON,
    REVIEW,
  ]);
  await there.root.getByRole("button", { name: "List options" }).click();
  await there.page.getByRole("menuitemcheckbox", { name: "Purple" }).click();
  await there.page.getByRole("menuitemradio", { name: "Title" }).click();
  await expect.poll(() => there.titles()).toEqual([`[Duplicate] ${LISBON}`, REVIEW, LISBON]);
  await there.show("Journal");
  await expect.poll(() => there.titles()).toEqual([`[Duplicate] ${LISBON}`, LISBON, REVIEW]);
});

test("a new note is listed, selected and opened", async () => {
  const list = await openList(await seed());
  await list.show("Travel");
  await expect.poll(() => list.titles()).toEqual([LISBON]);
  // A double click makes one note, also when an earlier click there has closed a menu.
  for (const detail of [2, 3])
    await list.root.getByRole("button", { name: "New Note" }).dispatchEvent("click", { detail });
  await expect.poll(() => list.selectedTitles()).toEqual(["<Untitled Note>"]);
  await list.page
    .locator(".orvella-right-pane [contenteditable=true], .orvella-right-pane textarea")
    .first()
    .waitFor({ state: "attached" });
  await list.root.getByRole("button", { name: "New Note" }).click();
  // The first keys come before the editor has loaded.
  await list.page.keyboard.type("Packing list\n- Two pairs of boots");
  await expect.poll(() => noteLines(list.page)).toEqual(["Packing list", "Two pairs of boots"]);
  await expect.poll(() => list.titles()).toEqual(["Packing list", "<Untitled Note>", LISBON]);
  await list.root.getByRole("button", { name: "New Note" }).click();
  await list.page.keyboard.type("Call Ann");
  // The outline takes its tab, perhaps before there is an editor.
  await list.root.getByRole("button", { name: "Choose the kind of note" }).click();
  await list.page.getByRole("menuitem", { name: "New Outline Note" }).click();
  await list.page.keyboard.type("Tent\n");
  await list.page.frameLocator(".active iframe").getByText("Tent").waitFor();
  await expect.poll(() => list.titles()).toContain("Call Ann");
  await list.show("Recipes");
  await expect.poll(() => list.titles()).toEqual([BREAD]);
  expect(await list.selectedTitles()).toEqual([]);
});

test("notes deleted without a network reach the trash later, and come back from it or go for good", async () => {
  const account = await seed();
  const cable = await NetworkCable.to(serverUrl);
  onTestFinished(() => cable.dispose());
  const list = await openList(account, cable.url);
  const { page } = list;
  const toast = (text: string | RegExp) => page.getByText(text).first().waitFor();

  cable.cut();
  await list.row(LISBON).click();
  await list.row(BREAD).click({ modifiers: ["Shift"] });
  await list.command(REVIEW, "Delete");
  await expect.poll(() => list.countText()).toBe("1 notes");
  await list.show("Trash");
  await toast(/Failed to query notes/);
  await expect.poll(() => list.countText()).toBe("");

  cable.mend();
  await afterSync(list, () => list.show("Trash").then(() => list.countText())).toBe("Trash has 3 notes");

  await postToServer("/test/fail", { userId: account.userId, path: "/ks/deleted/recycle", code: 500 });
  await list.command(LISBON, "Recover");
  await toast(/Failed to recover note/);
  await expect.poll(() => list.titles()).toContain(LISBON);
  await list.row(LISBON).hover();
  await list.row(LISBON).getByRole("button", { name: "Recover" }).click();
  await toast("Recover Success");

  await list.command(REVIEW, "Permanently Delete");
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
  await expect.poll(() => list.titles()).toEqual([BREAD]);
  await list.root.getByRole("button", { name: "Empty" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Empty" }).click();
  await list.root.getByText("This trash has no notes").waitFor();

  await list.show("All Notes");
  await afterSync(list, () => list.titles()).toEqual([PLAN, LISBON]);
});

test("a search marks its hits, is left for what was before, and a late answer replaces nothing", async () => {
  const account = await seed();
  const list = await openList(account);
  const { searchField } = list;
  const delayNextSearch = () =>
    postToServer("/test/delay", { userId: account.userId, path: "/ks/note/search", ms: 1500 });
  const searchesEnded = () => list.root.getByRole("progressbar").waitFor({ state: "detached" });

  // So low that the list must scroll.
  await list.page.setViewportSize({ width: 1280, height: 260 });
  await list.row(BREAD).click();
  await list.search("lisbon");
  await expect.poll(() => list.titles()).toEqual([LISBON]);
  expect(await list.row(LISBON).locator("mark").first().innerText()).toBe("Lisbon");
  await searchField.press("Escape");
  await expect.poll(() => list.selectedTitles()).toEqual([BREAD]);
  await expect.poll(() => list.row(BREAD).evaluate((row) => row.getBoundingClientRect().bottom)).toBeLessThan(261);
  await list.page.setViewportSize({ width: 1280, height: 800 });
  await list.row(REVIEW).click();
  for (const key of ["Control+z", "Control+z"]) await searchField.page().keyboard.press(key);
  expect(await searchField.inputValue()).toBe("");

  await delayNextSearch();
  await list.search("lisbon");
  await list.search("sourdough");
  await expect.poll(() => list.titles()).toEqual([BREAD]);
  await searchesEnded();
  expect(await list.titles()).toEqual([BREAD]);

  await list.command(BREAD, "Goto Folder");
  await expect.poll(() => list.selectedTitles()).toEqual([BREAD]);
  await expect.poll(async () => [await list.countText(), await searchField.inputValue()]).toEqual(["1 notes", ""]);

  await delayNextSearch();
  await list.search("lisbon");
  await list.show("All Notes");
  await searchesEnded();
  await expect.poll(() => list.titles()).toEqual([PLAN, LISBON, REVIEW, BREAD]);

  await postToServer("/test/fail", { userId: account.userId, path: "/ks/note/search", code: 5000 });
  await list.search("lisbon");
  await list.root.getByText(/^Failed to search/).waitFor();
  expect(await list.titles()).toEqual([]);

  // What a search has found follows its notes.
  await list.search("release");
  await list.row(PLAN).waitFor();
  await list.page.keyboard.press("ArrowDown");
  await list.page.keyboard.press("Enter");
  await editAtEnd(list.page);
  await list.page.keyboard.press("Control+Home");
  await list.page.keyboard.type("My ");
  await list.row(`My ${PLAN}`).getByText(`My ${PLAN}`).waitFor();
});

test("axe-core finds nothing on the main screens, light and dark", async () => {
  const list = await openList(await seed(true));
  const { page } = list;
  const press = (role: "button" | "menuitem" | "tab", name: string | RegExp) =>
    page.getByRole(role, { name, exact: true }).click();
  const closeDialogs = async () => {
    const dialogs = page.getByRole("dialog");
    while (await dialogs.count()) {
      await page.keyboard.press("Escape");
      await dialogs
        .last()
        .waitFor({ state: "detached", timeout: 1000 })
        .catch(() => {});
    }
  };

  await list.row(PLAN).click();
  await page.getByText("Agree on the scope with design", { exact: true }).waitFor();
  await expectNoAxeFindingsInBothThemes(page, "a note");
  await list.row(LISBON).click({ button: "right" });
  await list.menuEntry("Delete").waitFor();
  await expectNoAxeFindingsInBothThemes(page, "a menu");
  await page.keyboard.press("Escape");
  for (const [panel, entry] of [
    ["Share", "Invite Collaborators"],
    ["Info", "Remove Note"],
  ] as const) {
    await press("button", panel);
    await expectNoAxeFindingsInBothThemes(page, panel);
    await press("button", entry);
    await expectNoAxeFindingsInBothThemes(page, entry);
    await closeDialogs();
  }
  await list.search("lisbon");
  await expect.poll(() => list.titles()).toEqual([LISBON]);
  await expectNoAxeFindingsInBothThemes(page, "a search");
  await list.show("Trash");
  await expectNoAxeFindingsInBothThemes(page, "the trash");

  await page.locator(".orvella-user-menu").click();
  await press("menuitem", "Settings");
  for (const name of ["Account", "Edit / Read", "Sync", "Preference", "Security Options"]) {
    await press("tab", name);
    await expectNoAxeFindingsInBothThemes(page, name);
  }
  await closeDialogs();
  await press("button", /switch kb/);
  await expectNoAxeFindingsInBothThemes(page, "the groups");
  await press("button", "Settings of Design");
  for (const name of ["Group Member", "Group Setting"]) {
    await press("tab", name);
    await expectNoAxeFindingsInBothThemes(page, name);
  }
});

test("a reader changes nothing in a group, and an author only their own notes", async () => {
  const list = await openList(await seed(true));
  const { page } = list;
  const [others, own] = ["How we work", "What we learned from the beta"];
  const openGroup = async (name: string) => {
    await page.getByRole("button", { name: "switch kb" }).click();
    await page.getByRole("dialog").getByText(name).click();
    await page.getByRole("dialog").waitFor({ state: "detached" });
    await expect.poll(() => list.countText()).toBe("3 notes");
  };

  await openGroup("Announcements");
  await list.root.getByRole("button", { name: "New Note" }).click();
  await page.getByText("No operation permission").waitFor();
  await list.row(others).click({ button: "right" });
  await list.menuEntry("Delete").waitFor();
  expect(await list.menuEntry("Move To").count()).toBe(0);
  await list.menuEntry("Delete").click();
  await page.getByText(/Failed to delete note/).waitFor();
  await expect.poll(() => list.titles()).toContain(others);

  await openGroup("Community garden");
  await list.row(own).click({ button: "right" });
  await list.menuEntry("Move To").waitFor();
  await page.keyboard.press("Escape");
  await list.row(own).click();
  await list.row(others).click({ modifiers: ["Control"] });
  await list.command(own, "Delete");
  await expect.poll(() => list.titles()).toEqual([others, "Goals for the quarter"]);
});
