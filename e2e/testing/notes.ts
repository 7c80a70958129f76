import type { Locator, Page } from "playwright-core";
import { waitUntil } from "./waitUntil.ts";

/** The pane of the active tab, or the one note of a note window. */
export function activePane(page: Page): Locator {
  return page.locator(".orvella-right-pane [role=tabpanel].active, .orvella-note-window");
}

export function noteRow(page: Page, title: string): Locator {
  return page.locator(".orvella-note-item").filter({ has: page.getByText(title, { exact: true }) });
}

/** The texts of the active note's blocks, the title first. */
export async function noteLines(page: Page): Promise<string[]> {
  const texts = await activePane(page).locator(".Pane1 .editor-block .text-element").allTextContents();
  return texts.map((text) => text.replaceAll("\u200b", "").replaceAll("\u00a0", " "));
}

export async function waitForCaret(page: Page): Promise<void> {
  await activePane(page).locator(".root-container[contenteditable=true]:focus").waitFor();
}

/** Clicks "New Note" and types the title and the lines. */
export async function writeNewNote(page: Page, ...lines: string[]): Promise<void> {
  await page.getByRole("button", { name: "New Note", exact: true }).click();
  await waitForCaret(page);
  await page.keyboard.type(lines.join("\n"));
}

export async function openNote(page: Page, title: string): Promise<void> {
  await noteRow(page, title).click();
  await waitUntil(async () => (await noteLines(page))[0] === title);
}

/** Switches the active note to editing and puts the caret at its end. */
export async function editAtEnd(page: Page): Promise<void> {
  await activePane(page).getByRole("button", { name: /^Edit/ }).click();
  await waitForCaret(page);
  await page.keyboard.press("Control+End");
}

/** Clicks "Sync now" and waits until a full sync has ended, whatever its outcome. The click takes no focus. */
export async function syncNow(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Sync now" }).evaluate(
    (button: HTMLElement) =>
      new Promise<void>((resolve) => {
        navigator.serviceWorker.addEventListener("message", ({ data }) => data.action === "syncEnd" && resolve());
        button.click();
      }),
  );
}
