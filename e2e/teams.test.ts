// Two people work together: in a team's group, and in a single shared note. The journeys build on each other.
import type { FrameLocator, Locator, Page, Route } from "playwright-core";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { changeMember, closeDialogs } from "./testing/groups.ts";
import { switchKb, syncNow } from "./testing/leftPane.ts";
import { activePane, editAtEnd, noteLines, noteRow, writeNewNote } from "./testing/notes.ts";
import { type BrowserClient, openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, type Credentials, signIn } from "./testing/signIn.ts";

const GROUP = "Team Knowledge";
const clients: BrowserClient[] = [];
let ann: Page;
let bob: Page;
let bobsAccount: Credentials;

async function arrive(account: Credentials): Promise<Page> {
  const client = await openBrowserClient(inject("serverUrl"), { permissions: ["clipboard-read", "clipboard-write"] });
  clients.push(client);
  await signIn(client.page, account);
  await syncNow(client.page);
  return client.page;
}

beforeAll(async () => {
  bobsAccount = await createAccount();
  [ann, bob] = await Promise.all([createAccount().then(arrive), arrive(bobsAccount)]);
});

afterAll(() => Promise.all(clients.map((client) => client.dispose())));

function button(within: Page | Locator | FrameLocator, name: string | RegExp): Locator {
  return within.getByRole("button", { name, exact: true });
}

async function copied(page: Page, buttonName: string): Promise<string> {
  await page.evaluate(() => navigator.clipboard.writeText(""));
  await button(page, buttonName).click();
  const read = () => page.evaluate(() => navigator.clipboard.readText());
  await expectSoon(read, expect.stringMatching(/^http/));
  return read();
}

/** Syncs until the message has come, and opens it. */
async function openMessage(page: Page, text: string): Promise<void> {
  await page.locator(".orvella-user-menu").click();
  await page.getByRole("menuitem", { name: "Message" }).click();
  const row = page.getByRole("row").filter({ hasText: text });
  await expectSoon(async () => (await syncNow(page), row.count()), 1);
  await row.click();
}

async function chooseForBob(entry: string): Promise<void> {
  await changeMember(ann, GROUP, bobsAccount.userId, entry);
  await syncNow(bob);
}

test("a team is created, and somebody joins its group by the link, with its owner's consent", async () => {
  await button(ann, /switch kb/).click();
  await button(ann, "Create Team").click();
  await ann.getByLabel("Team Name").fill("Lighthouse");
  await ann.getByLabel("Phone").fill("+1-5550100");
  await button(ann, "Next").click();
  await button(ann, GROUP).waitFor();
  await button(ann, "Next").click();
  const link = await copied(ann, "Copy Link");
  await button(ann, "Done").click();
  await closeDialogs(ann);

  const invitation = await bob.context().newPage();
  await invitation.goto(link);
  await invitation.getByLabel("Email").fill(bobsAccount.userId);
  await invitation.getByLabel("Password").fill(bobsAccount.password);
  await button(invitation, "Ask to join").click();
  await invitation.getByRole("status").waitFor();
  await invitation.close();

  await openMessage(ann, `Apply for joining group "${GROUP}"`);
  await button(activePane(ann).frameLocator("iframe"), "Agree").click();
  await openMessage(bob, `Agreed for joining "${GROUP}"`);
  await activePane(bob).frameLocator("iframe").getByText("You are a member of this group").waitFor();
  await bob.getByText("Unread 0").waitFor();
});

test("a mention leads to the note, where its receiver writes until they are made a reader, and then removed", async () => {
  await switchKb(ann, GROUP);
  await syncNow(ann);
  await writeNewNote(ann, "Plan", "Ask ");
  await noteRow(ann, "Plan").waitFor();
  await syncNow(ann);
  await ann.keyboard.type("@");
  await ann.getByText(`(${bobsAccount.userId})`).click();

  await openMessage(bob, "Plan");
  await editAtEnd(bob);
  await bob.keyboard.type("\nOn it");
  await expectSoon(() => noteLines(ann), expect.arrayContaining(["On it"]));

  await chooseForBob("Reader");
  await button(activePane(bob), "No Edit Permission").waitFor();
  await activePane(bob).locator(".editor-main.comment-readonly").waitFor();
  await switchKb(bob, GROUP);
  await chooseForBob("Remove");
  await button(bob, /^Personal Notes, switch kb/).waitFor();
  await expectSoon(() => noteLines(bob), []);
});

test("a group whose administrator forbids to read offline opens its notes only with the server", async () => {
  await button(ann, /switch kb/).click();
  await button(ann, `Settings of ${GROUP}`).click();
  await ann.getByRole("tab", { name: "Group Setting" }).click();
  await ann.getByRole("checkbox", { name: "Offline Reading forbidden" }).click();
  await button(ann, "Confirm").last().click();
  await expectSoon(() => ann.getByRole("checkbox", { name: "Offline Reading forbidden" }).isChecked(), true);
  await closeDialogs(ann);
  await syncNow(ann);
  await ann.keyboard.press("Control+w");
  await activePane(ann).waitFor({ state: "detached" });

  await ann.context().setOffline(true);
  await noteRow(ann, "Plan").click();
  await activePane(ann).getByText("Unable to load note").waitFor();
  await ann.context().setOffline(false);
  await syncNow(ann);
  await expectSoon(() => noteLines(ann), expect.arrayContaining(["On it"]));
});

test("a personal note is shared with a collaborator and by its link, and taken back", async () => {
  await switchKb(ann, "Personal Notes");
  await writeNewNote(ann, "Recipe", "Two eggs");
  await noteRow(ann, "Recipe").waitFor();
  await syncNow(ann);
  await button(activePane(ann), "Share").click();
  await button(ann, "Invite Collaborators").click();
  await ann.getByRole("textbox", { name: /Enter email/ }).fill(bobsAccount.userId);
  await ann.keyboard.press("Enter");
  await ann.getByRole("combobox", { name: "Permission" }).click();
  await ann.getByRole("option", { name: "Edit permission" }).click();
  await button(ann, "Add").click();

  await openMessage(bob, "Recipe");
  const bobsView = activePane(bob).frameLocator("iframe");
  await bobsView.getByText("Two eggs").click();
  await bob.keyboard.press("End");
  await bob.keyboard.type(" and salt");
  await expectSoon(() => noteLines(ann), ["Recipe", "Two eggs and salt"]);

  await button(ann, "Back").click();
  const publicShare = ann.getByRole("switch", { name: "Public Share" });
  await publicShare.click();
  await ann.getByText("Turned on").waitFor();
  const visitor = await bob.context().newPage();
  await visitor.goto(await copied(ann, "Copy Share Link"));
  await visitor.locator(".editor-block").getByText("Two eggs and salt").waitFor();

  await publicShare.click();
  await ann.getByText("Turned off").waitFor();
  await visitor.reload();
  await visitor.getByText("Only its collaborators can open this note").waitFor();
  await visitor.close();

  await bob.context().setOffline(true);
  await bob.keyboard.type(", a pinch");
  await button(ann, "Collaborate Members(1)").click();
  await button(ann, "More").click();
  await ann.getByRole("menuitem", { name: "Delete all" }).click();
  await button(ann, "Confirm").click();
  await ann.getByText("No collaborators yet").waitFor();
  await bob.context().setOffline(false);
  await bobsView.getByText("The note doesn't take your latest text").waitFor();
  await bobsView.getByText("Two eggs and salt, a pinch").waitFor();
  expect(await bobsView.getByText("You can edit this note").count()).toBe(0);
  expect(await noteLines(ann)).toEqual(["Recipe", "Two eggs and salt"]);
});

test("the owner adds a group and fills it, renames it, and hands the team over", async () => {
  await closeDialogs(ann);
  await button(ann, /switch kb/).click();
  await button(ann, "Settings of Lighthouse").click();
  await button(ann, "Create Group").click();
  await ann.getByLabel("Group Name").fill("Vault");
  // A key that comes before the server's answer must not create an open group.
  const pressEnter = async (route: Route) => {
    await ann.getByLabel("Group Name").press("Enter");
    await route.continue();
  };
  await ann.route("**/as/biz/cert/*", pressEnter, { times: 1 });
  await ann.getByRole("switch", { name: "Encrypted Group" }).click();
  await ann.getByLabel("Password", { exact: true }).fill("sesame");
  await ann.getByLabel("Confirm Password").fill("sesame");
  await button(ann, "Ok").click();
  await ann.getByText("Password of encrypted group is set").waitFor();
  await button(ann, "Ok").click();

  await button(ann, "Invite Member").click();
  await ann.getByRole("menuitem", { name: "Email Invite" }).click();
  await ann.getByPlaceholder("Enter the email").fill(bobsAccount.userId);
  await ann.keyboard.press("Enter");
  await button(ann, "Ok").click();
  const bobsRow = ann.getByRole("row").filter({ hasText: bobsAccount.userId });
  await button(bobsRow, "Editor").waitFor();

  await ann.getByRole("tab", { name: "Group Setting" }).click();
  await ann.getByLabel("Group Name").fill("Safe");
  await button(ann, "Confirm").click();
  await button(ann, "Safe").waitFor();

  await button(ann, "Lighthouse").click();
  await bobsRow.getByRole("checkbox").check();
  await button(ann, "Assign to Group").click();
  await button(ann, GROUP).click();
  await button(ann, "Ok").click();
  await bobsRow.getByRole("checkbox").check();
  await button(ann, "Assign to Group").click();
  await ann.getByRole("tab", { name: "Joined" }).click();
  await button(ann, GROUP).click();
  await button(ann, "Ok").click();

  await ann.getByRole("tab", { name: "Team Setting" }).click();
  await button(ann, "Transfer Team").click();
  await button(ann.getByRole("dialog", { name: "Hand Over" }), /choices/i).click();
  await ann.getByRole("option", { name: bobsAccount.userId }).click();
  await button(ann, "Ok").click();
  await ann.getByText("Delete Team").waitFor({ state: "detached" });

  await syncNow(bob);
  await button(bob, /switch kb/).click();
  for (const name of ["Settings of Lighthouse", "Safe"]) await button(bob, name).waitFor();
  expect(await button(bob, GROUP).count()).toBe(0);

  // A member of an encrypted group first sets a password of their own.
  await button(bob, "Safe").click();
  await button(bob, "New Note").click();
  const passwords = { "Password of the Encrypted Group": "sesame", Password: "bobs-own", "Password again": "bobs-own" };
  for (const [label, password] of Object.entries(passwords))
    await bob.getByPlaceholder(label, { exact: true }).fill(password);
  await bob.keyboard.press("Enter");
  const page = activePane(bob).frameLocator("iframe");
  await page.locator("body[contenteditable=true]").waitFor();
  await bob.keyboard.type("Codes\n1234");
  await page.getByText("1234", { exact: true }).waitFor();
  expect(await activePane(bob).getByLabel("Please enter note title").inputValue()).toBe("Codes");
  await syncNow(bob);
  await button(bob, /switch kb/).click();

  // Whoever has closed that question is asked again.
  await closeDialogs(ann);
  await switchKb(ann, "Safe");
  await syncNow(ann);
  // No folder, nowhere to move.
  await noteRow(ann, "Codes").click({ button: "right" });
  await ann.getByRole("menuitem", { name: "Move To", disabled: true }).waitFor();
  await ann.keyboard.press("Escape");
  await noteRow(ann, "Codes").click();
  const question = ann.getByRole("dialog", { name: "Init Encryption certificate" });
  await question.waitFor();
  await ann.keyboard.press("Escape");
  await question.waitFor({ state: "detached" });
  await ann.keyboard.type("sesame");
  await ann.keyboard.press("Enter");
  await question.waitFor();
  await ann.keyboard.press("Escape");
  await question.waitFor({ state: "detached" });
  await button(ann, /switch kb/).click();
  await button(ann, "Settings of Lighthouse").click();
});

test("a link is switched off, a group is left, and the groups and the team are deleted", async () => {
  await button(ann, GROUP).click();
  await button(ann, "Invite Member").click();
  await ann.getByRole("menuitem", { name: "Link Invite" }).click();
  const link = await copied(ann, "Copy Link");
  await button(ann, "Disable the link").click();
  await button(ann, "Enable link").waitFor();
  expect((await fetch(link)).status).toBe(404);
  await button(ann.getByRole("dialog", { name: "Invite", exact: true }), "Close").click();

  const confirm = async (page: Page, action: string) => {
    await button(page, action).click();
    await button(page.getByRole("dialog", { name: action }), "Confirm").click();
    await page.getByRole("dialog", { name: action }).waitFor({ state: "detached" });
  };
  await button(bob, "Settings of Lighthouse").click();
  await button(bob.getByRole("navigation"), "Safe").click();
  await bob.getByRole("tab", { name: "Group Setting" }).click();
  await confirm(bob, "Quit Group");
  await bob.getByText("My Authority").waitFor({ state: "detached" });
  await button(bob, "Lighthouse").click();
  await bob.getByRole("tab", { name: "Team Setting" }).click();
  await confirm(bob, "Delete Team");
  await bob.getByText(/Please remove ALL the groups.*Team Knowledge \(.*Safe \(/).waitFor();

  for (const name of [GROUP, "Safe"]) {
    await button(ann, name).click();
    await ann.getByRole("tab", { name: "Group Setting" }).click();
    await confirm(ann, "Delete Group");
    await button(ann, name).waitFor({ state: "detached" });
  }
  await confirm(bob, "Delete Team");
  await button(bob, "Create Team").waitFor();
});
