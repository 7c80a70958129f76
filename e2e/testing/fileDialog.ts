// The file dialog that the Chromium adapter draws in the page.
import { basename, dirname } from "node:path";
import type { Locator, Page } from "playwright-core";

export function fileDialog(page: Page): Locator {
  return page.locator("dialog.file-dialog");
}

/** Answers the dialog with one path to open or save, or with several files of one folder. */
export async function chooseFile(page: Page, path: string, ...morePaths: string[]): Promise<void> {
  const dialog = fileDialog(page);
  const name = dialog.getByLabel("File name");
  // An export first loads its note in a window of its own.
  await dialog.waitFor({ timeout: 90_000 });
  await name.fill(morePaths.length > 0 ? dirname(path) : path);
  await name.press("Enter");
  if (morePaths.length > 0) {
    // The folder may have been on show before: what is selected then goes when its list comes anew.
    await dialog.locator("input:placeholder-shown").waitFor();
    await dialog.getByLabel("Files").selectOption([path, ...morePaths].map((each) => basename(each)));
    await dialog.locator(".primary").click();
  }
  await dialog.waitFor({ state: "detached" });
}

export async function cancelFileDialog(page: Page): Promise<void> {
  await fileDialog(page).getByText("Cancel").click();
  await fileDialog(page).waitFor({ state: "detached" });
}
