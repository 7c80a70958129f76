import axe from "axe-core";
import type { Page } from "playwright-core";
import { describe, inject, type TestContext, test } from "vitest";
import { chooseFromTreeMenu, dragOver, dragTo, switchKb, syncNow, treeItem, treeOutline } from "./testing/leftPane.ts";
import { NetworkCable } from "./testing/NetworkCable.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, type Credentials, postToServer, signIn } from "./testing/signIn.ts";

const ROLE = { admin: 0, author: 100, reader: 1000 };

interface Seeded extends Credentials {
  groups: { kbGuid: string; name: string; role: number }[];
}

const seed = (options: object) => postToServer<Seeded>("/test/seed", { coEdited: 0, ...options });
const selectedLabel = (page: Page) =>
  page.locator(".orvella-left-pane .tree-item-selected .orvella-label").textContent();
const noteRows = (page: Page) => page.locator(".orvella-note-item");

/** Signed in and synchronised once. */
async function openClient(context: TestContext, account: Credentials, url = inject("serverUrl")): Promise<Page> {
  const client = await openBrowserClient(url, { viewport: { width: 1280, height: 1100 } });
  context.onTestFinished(() => client.dispose());
  await signIn(client.page, account);
  await syncNow(client.page);
  return client.page;
}

async function typeName(page: Page, name: string): Promise<void> {
  await page.locator("input:focus").fill(name);
  await page.keyboard.press("Enter");
}

/** Through the plus button of the parent's row. */
async function create(page: Page, parent: string, name: string): Promise<void> {
  await treeItem(page, parent).hover();
  await treeItem(page, parent).locator(".create-button").click();
  await typeName(page, name);
  await treeItem(page, name).and(page.locator(".tree-item-selected")).waitFor();
}

async function remove(page: Page, label: string, entry: string): Promise<void> {
  await chooseFromTreeMenu(page, label, entry);
  await page.getByRole("dialog").getByRole("button", { name: "Delete" }).click();
  await treeItem(page, label).waitFor({ state: "detached" });
}

describe("the left pane", () => {
  test("folders and tags are arranged without a network, and reach a second client", async (context) => {
    const { expect } = context;
    const account = await createAccount();
    const cable = await NetworkCable.to(inject("serverUrl"));
    context.onTestFinished(() => cable.dispose());
    const page = await openClient(context, account, cable.url);
    await treeItem(page, "My Notes").waitFor();
    const system = await treeOutline(page, "folder");
    const own = async (client: Page) =>
      (await treeOutline(client, "folder")).filter((label) => !system.includes(label));
    await create(page, "All Notes", "Work");
    await create(page, "Work", "Plans");
    await create(page, "All Notes", "Home");
    await create(page, "Home", "plans");
    await chooseFromTreeMenu(page, "Plans", "Add to shortcuts");
    await syncNow(page);
    cable.cut();

    // A folder can't stand beside its namesake.
    await dragTo(page, treeItem(page, "Plans"), treeItem(page, "plans"), 0.9);
    await page.getByText("The folder name already exists").waitFor();

    await chooseFromTreeMenu(page, "Work", "Rename");
    await page.locator("input:focus").fill("a/b");
    await page.getByText("Folder names cannot contain special characters").waitFor();
    await page.locator("input:focus").fill("Dropped");
    await page.keyboard.press("Escape");
    await chooseFromTreeMenu(page, "Work", "Rename");
    await typeName(page, "Office");
    await expect.poll(() => own(page)).toEqual(["Office", " Plans", "Home", " plans"]);
    await expect.poll(() => selectedLabel(page)).toBe("Office");

    // The keys go on from the renamed row, and the selection follows a move of its parent.
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("Enter");
    await dragTo(page, treeItem(page, "Office"), treeItem(page, "Home"));
    await expect.poll(() => own(page)).toEqual(["Home", " Office", "  Plans", " plans"]);
    await expect.poll(() => selectedLabel(page)).toBe("Plans");
    await chooseFromTreeMenu(page, "Office", "Move Down");
    await expect.poll(() => own(page)).toEqual(["Home", " plans", " Office", "  Plans"]);
    await treeItem(page, "plans").click();
    await remove(page, "plans", "Delete");
    await expect.poll(() => selectedLabel(page)).toBe("Home");

    await create(page, "Tag", "idea");
    await create(page, "idea", "later");
    await create(page, "Tag", "gone");
    await chooseFromTreeMenu(page, "idea", "Rename tag");
    await typeName(page, "Idea");
    await remove(page, "gone", "Delete tag");

    await syncNow(page);
    await page.getByRole("button", { name: "Sync now" }).hover();
    await page.locator(".orvella-sync-status").getByText("Network error").waitFor();
    cable.mend();
    await syncNow(page);

    const second = await openClient(context, account);
    for (const label of ["Home", "Office", "Idea"]) {
      if (label === "Idea") await treeItem(second, "Tag").click();
      await treeItem(second, label).locator(".expand-icon").click();
    }
    await expect.poll(() => own(second)).toEqual(["Home", " Office", "  Plans"]);
    await expect.poll(() => treeOutline(second, "tag")).toEqual(["Idea", " later"]);
    await treeItem(second, "My Favorites").dblclick();
    await expect.poll(() => treeOutline(second, "fav")).toEqual(["Plans"]);
  });

  test("notes are filed by dragging, and a folder can be moved during a sync", async (context) => {
    const { expect } = context;
    const account = await seed({ notes: 6, folders: 0, tags: 0, teams: false });
    const page = await openClient(context, account);
    await create(page, "All Notes", "Outer");
    await create(page, "Outer", "Inner");
    await treeItem(page, "Outer").locator(".expand-icon").click();
    await treeItem(page, "All Notes").click();
    await noteRows(page).nth(5).waitFor();
    const title = (await noteRows(page).nth(2).locator(".orvella-note-item-title-text").textContent()) ?? "";

    // Escape calls a drag off; resting on a closed folder opens it.
    await dragOver(page, noteRows(page).first(), treeItem(page, "Outer"));
    await page.locator(".is-drop-inner").waitFor();
    await page.keyboard.press("Escape");
    await page.mouse.up();
    await dragOver(page, noteRows(page).nth(2), treeItem(page, "Outer"));
    await treeItem(page, "Inner").hover();
    await page.mouse.up();
    await treeItem(page, "Inner").click();
    await expect.poll(() => page.locator(".orvella-note-item-title-text").allTextContents()).toEqual([title]);

    await page.evaluate(axe.source);
    const findings = await page.evaluate(`axe.run(".orvella-left-pane").then((r) => r.violations.map((v) => v.id))`);
    expect(findings).toEqual([]);

    await syncNow(page);
    // Every answer is slow until the drop has shown, so the sync cannot end before it.
    await postToServer("/test/delay", { userId: account.userId, path: "/", ms: 5000, times: -1 });
    const syncing = syncNow(page);
    await page.locator(".orvella-userinfo [role=progressbar]").waitFor();
    await dragTo(page, treeItem(page, "Inner"), treeItem(page, "Outer"), 0.1);
    const arranged = async () => (await treeOutline(page, "folder")).filter((label) => /Inner|Outer/.test(label));
    await expect.poll(arranged).toEqual(["Inner", "Outer"]);
    await postToServer("/test/reset", { userId: account.userId });
    await syncing;
    await syncNow(page);

    await page.reload();
    await expect.poll(arranged).toEqual(["Inner", "Outer"]);
    await expect.poll(() => selectedLabel(page)).toBe("Inner");
    await page.locator(".orvella-note-item-title-text", { hasText: title }).waitFor();
  });

  test("in a team, each role arranges what it may", async (context) => {
    const { expect } = context;
    const account = await seed({ notes: 1 });
    const groupOf = (role: number) => account.groups.find((group) => group.role === role)?.name ?? "";
    const page = await openClient(context, account);
    const folders = page.locator(".orvella-tag-tree [role=treeitem]:not(.tree-root)");
    const dragStarts = async (row: ReturnType<Page["locator"]>) => {
      await dragOver(page, row, folders.last());
      const started = await page.locator("body.orv-dragging").count();
      if (started) await page.keyboard.press("Escape");
      await page.mouse.up();
      return started === 1;
    };
    const draggableNotes = async () => {
      const starts = [];
      for (const index of [0, 1, 2]) starts.push(await dragStarts(noteRows(page).nth(index)));
      return starts;
    };

    await switchKb(page, groupOf(ROLE.reader));
    await expect.poll(draggableNotes).toEqual([false, false, false]);
    await switchKb(page, groupOf(ROLE.author));
    // The third note is the user's own.
    await expect.poll(draggableNotes).toEqual([false, false, true]);
    expect(await dragStarts(folders.first())).toBe(false);
    await folders.first().click({ button: "right" });
    await expect.poll(() => page.getByRole("menuitem").allTextContents()).toEqual(["Add to shortcuts"]);
    await page.keyboard.press("Escape");

    await switchKb(page, groupOf(ROLE.admin));
    await create(page, "All Notes", "Alpha");
    await create(page, "All Notes", "Beta");
    await dragTo(page, treeItem(page, "Beta"), treeItem(page, "Alpha"));
    await treeItem(page, "Alpha").and(page.locator("[aria-expanded]")).waitFor();
    await chooseFromTreeMenu(page, "Alpha", "Rename");
    await typeName(page, "Omega");
    await treeItem(page, "Omega").waitFor();
    await treeItem(page, "All Notes").click();
    await dragTo(page, noteRows(page).nth(1), treeItem(page, "Omega"));
    await treeItem(page, "Omega").click();
    await expect.poll(() => noteRows(page).count()).toBe(1);
    await syncNow(page);

    // One group fails, and the others go on.
    await postToServer("/test/fail", {
      userId: account.userId,
      path: `/ks/note/list/version/${account.groups[1]?.kbGuid}`,
      code: 500,
      times: -1,
    });
    const second = await openClient(context, account);
    await second.getByRole("button", { name: "Sync now" }).hover();
    await second.locator(".orvella-sync-status").getByRole("button", { name: "Show details" }).click();
    await second.locator(".orvella-sync-status").getByText(`${account.groups[1]?.name}: `).waitFor();
    await second.mouse.move(900, 900);
    await switchKb(second, groupOf(ROLE.admin));
    await treeItem(second, "Omega").dblclick();
    await treeItem(second, "Beta").and(second.locator("[aria-level='3']")).waitFor();
    await expect.poll(() => noteRows(second).count()).toBe(1);
  });
});
