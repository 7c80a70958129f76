// What only the built application has: the pages' policy, its own encrypted-text block, and a second user.
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { expectSoon } from "./testing/expectSoon.ts";
import { type Desktop, launchDesktop } from "./testing/launchDesktop.ts";
import { syncNow } from "./testing/leftPane.ts";
import { activePane, writeNewNote } from "./testing/notes.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

const LAST_EDITOR = "[...Brindle.EditorImpl.editors.values()].at(-1)";

let desktop: Desktop;
let page: Page;

beforeAll(async () => {
  desktop = await launchDesktop();
  ({ page } = desktop);
  await signIn(page, await createAccount(), inject("serverUrl"));
  await syncNow(page);
});
afterAll(() => desktop.dispose());

const storedNote = () => page.evaluate<string>(`JSON.stringify(${LAST_EDITOR}.data())`);
const pressButton = (name: string) => page.getByRole("button", { name, exact: true }).click();

async function typeInto(selector: string, text: string): Promise<void> {
  await page.locator(`${selector}:focus`).waitFor();
  await page.keyboard.type(text);
}

test("diagrams are drawn from the build's own files, and the picture is stored at the service", async () => {
  await writeNewNote(page, "Plans", "```mermaid", 'graph LR;A["a < b"]-->B');
  await page.keyboard.press("Tab");
  await page.keyboard.type("```flow\ns=>start: Go\ne=>end: Stop\ns->e");
  await page.keyboard.press("Tab");
  await page.keyboard.type("```uml\nclass Go");
  await page.keyboard.press("Escape");
  await expectSoon(() => activePane(page).locator("[data-code] svg").allTextContents(), ["a < bB", "GoStop"]);
  await activePane(page).locator(".editor-plantuml-img").waitFor();
  await expectSoon(async () => /"src":"[\w-]+\.svg"/.test(await storedNote()), true);
});

test("a source that never comes to an end is called invalid, and the next one is drawn", async () => {
  await writeNewNote(page, "Traps", "below");
  const everyDay = "monday tuesday wednesday thursday friday saturday sunday";
  const gantt = `gantt\ndateFormat YYYY-MM-DD\nexcludes ${everyDay}\nsection A\nt1 :a1, 2024-01-01, 5d`;
  const chart = (count: number) => ({
    type: "bar",
    data: { labels: ["a"], datasets: [{ data: [1] }] },
    options: { scales: { y: { ticks: { count } } } },
  });
  const macros = String.raw`\def\a{${"x".repeat(2000)}}\def\b{${String.raw`\a`.repeat(50)}}${String.raw`\b`.repeat(20)}`;
  await page.evaluate(`{
    const editor = ${LAST_EDITOR};
    const root = editor.rootContainer();
    for (const code of ${JSON.stringify([gantt, "graph LR;Still-->here"])}) editor.insertMermaid(root, 1, code);
    for (const chart of ${JSON.stringify([chart(1e9), chart(3)])}) editor.insertChart(root, 1, JSON.stringify(chart));
    for (const mathjaxText of ${JSON.stringify([macros, "still"])}) {
      editor.insertEmbed(root, 1, "math", { mathjaxText });
    }
  }`);
  const note = activePane(page);
  await note.locator("[data-code] svg", { hasText: "Still" }).waitFor();
  await note.locator(".editor-mathjax-svg", { hasText: "too long" }).waitFor();
  await note.locator(".editor-mathjax-svg svg").waitFor();
  await note.locator('[data-invalid-text*="not excluded"]').waitFor();
  await note.locator(".chartjs-error", { hasText: "too long" }).waitFor();
  await note.locator(".editor-chartjs-canvas").waitFor();
});

test("undoing a move from before the password brings the block back locked", async () => {
  await writeNewNote(page, "Safe", "above\n/encrypt");
  await page.locator(".quick-insert-item", { hasText: "/encrypt" }).click();
  await typeInto("textarea", "open sesame");
  await page.keyboard.press("Escape");
  await page.evaluate(`{
    const editor = ${LAST_EDITOR};
    editor.moveBlock(editor.rootContainer().querySelector(".encrypt-text-embed"), { type: "up" });
  }`);
  await activePane(page).getByText("open sesame").click();
  await pressButton("Set Password");
  await typeInto("input", "pw\n\n");
  await typeInto("textarea", "");
  await page.keyboard.press("Escape");
  await page.keyboard.press("Control+z");
  expect(await storedNote()).toMatch(/above.*encrypt-text/);
  expect(await storedNote()).not.toContain("sesame");

  await activePane(page).locator(".editor-encrypt-text-locked").click();
  await typeInto("input", "pw\n");
  expect(await page.locator("textarea:focus").inputValue()).toBe("open sesame");
  await page.keyboard.press("Escape");
});

test("a text under a password is never in the note again, and opens only with it", async () => {
  await writeNewNote(page, "Bank", "/encrypt");
  await page.locator(".quick-insert-item", { hasText: "/encrypt" }).click();
  await typeInto("textarea", "open sesame");
  await pressButton("Set Password");
  // With another word there, browsers fill in the account's password, and what is typed only follows it.
  await typeInto("input[autocomplete=one-time-code]", "pw\nmy hint\n");
  await typeInto("textarea", " please");
  await page.keyboard.press("Escape");
  // What is written there is no step, so neither is the block that holds it any more.
  await page.keyboard.press("Control+z");
  expect(await storedNote()).toContain("encrypt-text");
  // It comes back locked.
  await page.evaluate(`{
    const editor = ${LAST_EDITOR};
    editor.deleteBlock(editor.rootContainer().querySelector(".encrypt-text-embed"), { localAction: true });
  }`);
  expect(await storedNote()).not.toMatch(/sesame|encrypt-text/);
  await page.keyboard.press("Control+z");
  expect(await storedNote()).not.toMatch(/sesame|please/);

  await page.locator(".editor-encrypt-text-locked").click();
  await page.getByText("Hint: my hint").waitFor();
  await typeInto("input[autocomplete=one-time-code]", "PW\n");
  await page.getByText("Wrong password").waitFor();
  await typeInto("input", "pw\n");
  expect(await page.locator("textarea:focus").inputValue()).toBe("open sesame please");
  await pressButton("Lock");
  expect(await activePane(page).innerHTML()).not.toContain("sesame");

  // The same note as another user has it.
  await page.evaluate(`{
    const host = document.body.appendChild(document.createElement("div"));
    host.style.cssText = "position: fixed; inset: 0; z-index: 1300; background: #fff";
    host.id = "other";
    const auth = { appId: "kb", docId: "note", userId: "bob", displayName: "Bob", permission: "w", token: "" };
    Brindle.createEditorPromise(host, { initLocalData: ${LAST_EDITOR}.data() }, auth).then(() => {});
  }`);
  const other = page.locator("#other");
  const before = await storedNote();
  await other.locator(".editor-encrypt-text-locked").click();
  await other.locator("input:focus").waitFor();
  expect(await other.textContent()).not.toContain("my hint");
  await page.keyboard.type("pw\n");
  await other.getByText("open sesame please").click();
  expect(await other.locator("textarea").count()).toBe(0);
  await page.evaluate(`{
    const editor = ${LAST_EDITOR};
    editor.deleteBlock(document.querySelector("#other .encrypt-text-embed"), { localAction: true });
  }`);
  expect(await storedNote()).toBe(before);
});
