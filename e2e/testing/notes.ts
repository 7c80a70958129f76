import type { Locator, Page } from "playwright-core";
import type {} from "../../brindle/index.ts";
import { NoteListPane } from "./noteList.ts";
import { waitUntil } from "./waitUntil.ts";

/** The pane of the active tab, or the one note of a note window. */
export function activePane(page: Page): Locator {
  return page.locator(".orvella-right-pane [role=tabpanel].active, .orvella-note-window");
}

export function noteRow(page: Page, title: string): Locator {
  return new NoteListPane(page).row(title);
}

/** The texts of the active note's blocks that are not empty, the title first. */
export async function noteLines(page: Page): Promise<string[]> {
  const texts = await activePane(page)
    .locator(".Pane1 .editor-block .text-element")
    .evaluateAll((elements) =>
      elements.map((element) => {
        const copy = element.cloneNode(true) as Element;
        for (const caret of copy.querySelectorAll(".fake-caret")) caret.remove();
        return copy.textContent;
      }),
    );
  // The editor keeps an empty line at the end.
  return texts.map((text) => text.replaceAll("\u200b", "").replaceAll("\u00a0", " ")).filter((text) => text !== "");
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
  await activePane(page)
    .getByRole("button", { name: /^Edit \(/ })
    .click();
  await waitForCaret(page);
  await page.keyboard.press("Control+End");
}

/** Into the note that has the focus. */
export function pasteFile(
  page: Page,
  name: string,
  type: string,
  content: string | Uint8Array<ArrayBuffer>,
): Promise<void> {
  return page.evaluate(
    (file) => {
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([file.content], file.name, { type: file.type }));
      document.activeElement?.dispatchEvent(new ClipboardEvent("paste", { clipboardData, bubbles: true }));
    },
    { name, type, content },
  );
}

/** From the toolbar that follows the pointer, once the note's file is stored. */
export async function showPreviewInNote(page: Page): Promise<void> {
  const card = activePane(page).locator(".embed-office-card");
  const button = page.locator(".tippy-box").getByRole("button", { name: "Preview", exact: true });
  await waitUntil(async () => {
    await card.hover({ position: { x: 9, y: 9 } });
    await card.hover();
    return button.isVisible();
  });
  await button.click();
}

/** Of a stored picture's file. With a token: the session's cookie goes when a background download of the same note ends a moment too late. */
export async function statusAtService(image: HTMLImageElement): Promise<number> {
  const note = window.Brindle.getEditor(image);
  await note.waitForResourceToken();
  const address = note.buildResourceUrl(image.dataset.src ?? "", null, { withToken: true });
  return (await fetch(`${address}&online=1`)).status;
}
