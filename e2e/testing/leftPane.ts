import type { Locator, Page } from "playwright-core";

/** A row of the left pane by its label, with or without a count after it. */
export function treeItem(page: Page, label: string): Locator {
  return page.locator(".orvella-left-pane [role=treeitem]").filter({ has: page.getByText(label, { exact: true }) });
}

/** The labels that a tree shows below its root, indented by one space per level. */
export function treeOutline(page: Page, tree: "folder" | "tag" | "fav"): Promise<string[]> {
  return page
    .locator(`.orvella-${tree}-tree [role=treeitem]:not(.tree-root)`)
    .evaluateAll((rows) =>
      rows.map((row) => " ".repeat(Number(row.ariaLevel) - 2) + row.querySelector(".orvella-label")?.textContent),
    );
}

export async function chooseFromTreeMenu(page: Page, label: string, entry: string): Promise<void> {
  await treeItem(page, label).click({ button: "right" });
  await page.getByRole("menuitem", { name: entry, exact: true }).click();
}

export async function switchKb(page: Page, name: string): Promise<void> {
  await page.getByRole("button", { name: "switch kb" }).click();
  await page.getByRole("dialog").getByRole("button", { name, exact: true }).first().click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.locator(".orvella-left-pane").getByText(name, { exact: true }).waitFor();
}

/** Presses on `source` and moves to that height of `target`, from 0 (top) to 1. The caller releases the mouse. */
export async function dragOver(page: Page, source: Locator, target: Locator, height = 0.5): Promise<void> {
  await source.hover();
  const from = await source.boundingBox();
  if (!from) throw new Error("the source is not shown");
  await page.mouse.down();
  await page.mouse.move(from.x + from.width / 2 + 8, from.y + from.height / 2);
  // Only now: an open folder closes when its drag starts.
  const to = await target.boundingBox();
  if (!to) throw new Error("the target is not shown");
  await page.mouse.move(to.x + to.width / 2, to.y + to.height * height);
}

export async function dragTo(page: Page, source: Locator, target: Locator, height = 0.5): Promise<void> {
  await dragOver(page, source, target, height);
  await page.mouse.up();
}

/** Clicks the sync button until a full sync begins, and waits for its end. */
export function syncNow(page: Page): Promise<void> {
  return page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const click = () => document.querySelector<HTMLElement>(".orvella-userinfo .popover-anchor")?.click();
        // The button does nothing while an earlier sync runs.
        const clicking = setInterval(click, 500);
        let begun = false;
        click();
        navigator.serviceWorker.addEventListener("message", ({ data }) => {
          begun ||= data.action === "syncStart";
          if (begun) clearInterval(clicking);
          if (begun && data.action === "syncEnd") resolve();
        });
      }),
  );
}
