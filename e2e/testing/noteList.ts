import type { Locator, Page } from "playwright-core";
import { expect } from "vitest";

/** The middle pane of a main window in English, as a person works it. */
export class NoteListPane {
  readonly root: Locator;
  readonly searchField: Locator;

  constructor(readonly page: Page) {
    this.root = page.locator(".orvella-middle-pane");
    this.searchField = this.root.getByRole("searchbox");
  }

  row(title: string): Locator {
    return this.root.locator(`.orvella-note-item[title-text=${JSON.stringify(title)}]`);
  }

  /** Of the rows that are drawn, which are those in view and a few more. */
  titles(): Promise<string[]> {
    return this.titlesIn(this.root);
  }

  selectedTitles(): Promise<string[]> {
    return this.titlesIn(this.root.locator("[aria-selected=true]"));
  }

  countText(): Promise<string> {
    return this.root.locator(".orvella-note-list-count").innerText();
  }

  menuEntry(name: string): Locator {
    return this.page.getByRole("menuitem", { name, exact: true });
  }

  /** Chooses an entry of a row's context menu. */
  async command(title: string, entry: string): Promise<void> {
    await this.row(title).click({ button: "right" });
    await this.menuEntry(entry).click();
  }

  async search(text: string): Promise<void> {
    await this.searchField.fill(text);
    await this.searchField.press("Enter");
  }

  /** Chooses a folder, a tag or the trash in the left pane. */
  async show(name: string): Promise<void> {
    await this.page.getByRole("treeitem").getByText(name, { exact: true }).first().click();
  }

  async syncNow(): Promise<void> {
    await this.page.getByRole("button", { name: "Sync now" }).click();
  }

  /** Starts the first sync, which would wait some seconds, and waits until the header reads so. */
  async waitForFirstSync(countText: string, timeout = 60_000): Promise<void> {
    await this.syncNow();
    await expect.poll(() => this.countText(), { timeout }).toBe(countText);
  }

  private titlesIn(scope: Locator): Promise<string[]> {
    return scope
      .locator(".orvella-note-item:not(.leaving)")
      .evaluateAll((rows) => rows.map((row) => row.getAttribute("title-text") ?? ""));
  }
}
