// The panels about a note that is not collaborative: its details, its attachments and its link.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, inject, test } from "vitest";
import { addNote, newDevice, upload } from "../sdk/testing/notes.ts";
import { expectSoon } from "./testing/expectSoon.ts";
import { chooseFile } from "./testing/fileDialog.ts";
import { launchDesktop } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { noteRow } from "./testing/notes.ts";
import { opened } from "./testing/opened.ts";
import { signIn } from "./testing/signIn.ts";

const serverUrl = inject("serverUrl");

test("a note gets a tag, an origin and an attachment, is shared by a link, encrypted, and deleted", async (context) => {
  const device = await newDevice(serverUrl);
  const { docGuid } = await addNote(device, { title: "Receipts" });
  await upload(device);
  const { page, downloadsDir } = await opened(context, launchDesktop());
  const click = (name: string) => page.getByRole("button", { name, exact: true }).click();
  const choose = (name: string) => page.getByRole("menuitem", { name }).click();
  const closePanel = async () => {
    await page.keyboard.press("Escape");
    await page.getByRole("dialog").waitFor({ state: "detached" });
  };
  await signIn(page, device.login, serverUrl);
  await syncNow(page);
  await noteRow(page, "Receipts").click();

  await click("Info");
  await click("Add tag");
  await page.keyboard.type("Taxes");
  await page.keyboard.press("Enter");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Taxes" }).waitFor();
  await click("Add");
  await page.keyboard.type("ftp://example.com\n");
  await page.getByText("Link format error").waitFor();
  await page.getByRole("textbox", { name: "Link" }).fill("https://example.com/bill");
  await click("Confirm");
  await page.getByRole("link", { name: "https://example.com/bill" }).waitFor();
  await closePanel();

  await click("Attachment");
  await page
    .locator("[role=dialog] input[type=file]")
    .setInputFiles({ name: "Bill.PDF", mimeType: "", buffer: Buffer.from("42") });
  await page.getByText("Bill.PDF").hover();
  await click("Download");
  await chooseFile(page, join(downloadsDir, "copy.pdf"));
  await page.getByRole("img", { name: "Done" }).waitFor();
  expect(await readFile(join(downloadsDir, "copy.pdf"), "utf8")).toBe("42");
  const attachments = device.container.get("attachment.service");
  const countOnServer = async () => (await attachments.getDocumentAttachments(device.kbGuid, docGuid, true)).length;
  await expectSoon(countOnServer, 1);
  await click("More");
  await choose("Multiple");
  await page.getByRole("checkbox", { name: "Bill.PDF" }).check();
  await click("More");
  await choose("Delete All");
  await expectSoon(countOnServer, 0);
  await closePanel();

  await click("Share");
  await page.getByRole("switch").click();
  await page.getByText("Turned on").waitFor();
  const { shareUrl = "" } = (await device.kb.shareApi.oldShareGet(docGuid)) ?? {};
  expect(await (await fetch(shareUrl)).text()).toContain("Receipts");
  await page.getByRole("switch").click();
  await expectSoon(async () => (await fetch(shareUrl)).status, 404);
  await closePanel();

  await click("Info");
  await click("Encrypt");
  for (const name of ["Password", "Password again"]) await page.getByPlaceholder(name, { exact: true }).fill("sesame");
  await page.keyboard.press("Enter");
  await page.getByText("Encrypted", { exact: true }).waitFor();
  await page.getByPlaceholder("Password again").waitFor({ state: "detached" });
  await closePanel();
  await click("Share");
  await page.getByRole("switch").click();
  await page.getByText("Unable to share encrypted notes").waitFor();
  await closePanel();

  await click("Info");
  await click("Cancel");
  await page.getByLabel("Input Password").fill("sesame");
  await page.keyboard.press("Enter");
  await page.getByText("Not Encrypted").waitFor();
  await click("Remove Note");
  await click("Delete");
  await noteRow(page, "Receipts").waitFor({ state: "detached" });
});
