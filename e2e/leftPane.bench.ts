import type { Page } from "playwright-core";
import { inject, onTestFinished, test } from "vitest";
import { dragOver, syncNow } from "./testing/leftPane.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { type Credentials, postToServer, signIn } from "./testing/signIn.ts";

/** Prints the page's script and layout time per step of `work`, and how many rows of the trees it drew. */
async function measure(
  page: Page,
  name: string,
  steps: number,
  work: (step: number) => Promise<unknown>,
): Promise<void> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send("Performance.enable", { timeDomain: "threadTicks" });
  const busyMs = async () => {
    const { metrics } = await devTools.send("Performance.getMetrics");
    return (metrics.find((metric) => metric.name === "TaskDuration")?.value ?? 0) * 1000;
  };
  // React keeps an element's latest properties on it, and replaces them whenever it draws the element.
  const countDrawn = await page.evaluateHandle(() => {
    const seen = new WeakSet();
    return () => {
      const all = Array.from(
        document.querySelectorAll("[role=treeitem]"),
        (row) => Object.entries(row).find(([key]) => key.startsWith("__reactProps"))?.[1] as object,
      );
      const fresh = all.filter((props) => !seen.has(props));
      for (const props of fresh) seen.add(props);
      return fresh.length;
    };
  });
  const drawnByNextFrame = () => countDrawn.evaluate((count) => new Promise(requestAnimationFrame).then(count));
  await drawnByNextFrame();

  let drawn = 0;
  const before = await busyMs();
  for (let step = 0; step < steps; step++) {
    await work(step);
    drawn += await drawnByNextFrame();
  }
  const perStepMs = ((await busyMs()) - before) / steps;
  console.log(
    `${name}: ${perStepMs.toFixed(1)} ms of the page's thread per step, ${drawn} rows drawn in ${steps} steps`,
  );
}

/** Opens every row, going down the pane, and scrolls back to the top. */
function openAllRows(page: Page): Promise<void> {
  return page.locator(".orvella-left-pane .column").evaluate(async (column) => {
    const scroller = column.parentElement ?? column;
    for (;;) {
      const arrow = column.querySelector<HTMLElement>("[aria-expanded=false] .expand-icon");
      const top = scroller.scrollTop;
      if (arrow) arrow.click();
      else scroller.scrollTop += scroller.clientHeight;
      if (!arrow && scroller.scrollTop === top) break;
      await (arrow ? Promise.resolve() : new Promise(requestAnimationFrame));
    }
    scroller.scrollTop = 0;
  });
}

test("the left pane with 2,000 folders and 5,000 tags", { timeout: 300_000 }, async () => {
  const account = await postToServer<Credentials>("/test/seed", {
    folders: 2000,
    tags: 5000,
    coEdited: 0,
    teams: false,
  });
  const client = await openBrowserClient(inject("serverUrl"));
  onTestFinished(() => client.dispose());
  const { page } = client;
  await signIn(page, account);
  await syncNow(page);
  await syncNow(page);

  // Twice: opening the root of the tags selects it, which scrolls past the folders.
  await openAllRows(page);
  await openAllRows(page);

  const toggleTags = () =>
    page.evaluate(() => document.querySelector<HTMLElement>(".orvella-tag-tree .tree-root .expand-icon")?.click());
  await measure(page, "close or open all tags", 10, toggleTags);
  await page.locator(".orvella-fav-tree").scrollIntoViewIfNeeded();
  const folders = page.locator(".orvella-folder-tree [role=treeitem]");
  await measure(page, "hover", 100, (step) => page.mouse.move(100, 150 + step * 5));
  await dragOver(page, folders.nth(6), folders.nth(8));
  await measure(page, "drag", 100, (step) => page.mouse.move(100, 300 + step * 3));
  await page.keyboard.press("Escape");
  await page.mouse.up();
  await measure(page, "scroll by 300 px", 100, () => page.mouse.wheel(0, 300));
  const height = await page.locator(".orvella-left-pane .column").evaluate((column) => column.clientHeight);
  console.log(
    `${await page.getByRole("treeitem").count()} rows drawn of about ${Math.round(height / 32)} that are open`,
  );
});
