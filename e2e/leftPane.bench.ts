import type { Page } from "playwright-core";
import { inject, onTestFinished, test } from "vitest";
import { dragOver, syncNow, treeItem } from "./testing/leftPane.ts";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { type Credentials, postToServer, signIn } from "./testing/signIn.ts";

/** Prints the page's script and layout time per step of `work`, and how many rows of the trees it added or removed. */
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
  const rows = await page.evaluateHandle(() => {
    const counter = { changed: 0 };
    const observer = new MutationObserver((records) => (counter.changed += records.length));
    for (const tree of document.querySelectorAll("[role=tree]")) observer.observe(tree, { childList: true });
    return counter;
  });

  const before = await busyMs();
  for (let step = 0; step < steps; step++) {
    await work(step);
    await page.evaluate(() => new Promise(requestAnimationFrame));
  }
  const perStepMs = ((await busyMs()) - before) / steps;
  console.log(
    `${name}: ${perStepMs.toFixed(1)} ms of the page's thread per step, ${(await rows.jsonValue()).changed} rows added or removed`,
  );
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

  const toggleTags = () =>
    page.evaluate(() => document.querySelector<HTMLElement>(".orvella-tag-tree .expand-icon")?.click());
  await measure(page, "open or close the tags", 11, toggleTags);
  const folders = page.locator(".orvella-folder-tree [role=treeitem]");
  await measure(page, "hover", 100, (step) => page.mouse.move(100, 150 + step * 5));
  await dragOver(page, folders.nth(6), folders.nth(8));
  await measure(page, "drag", 100, (step) => page.mouse.move(100, 300 + step * 3));
  await page.keyboard.press("Escape");
  await page.mouse.up();
  await measure(page, "scroll by 300 px", 100, () => page.mouse.wheel(0, 300));
  await treeItem(page, "Trash").click();
  const height = await page.locator(".orvella-left-pane .column").evaluate((column) => column.clientHeight);
  console.log(
    `${await page.getByRole("treeitem").count()} rows drawn of about ${Math.round(height / 32)} that are open`,
  );
});
