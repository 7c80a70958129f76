import type { Page } from "playwright-core";
import { expectSoon } from "./expectSoon.ts";

/** Clicks beside each. Done in the page, where a dialog cannot go between the look and the click. */
export function closeDialogs(page: Page): Promise<void> {
  const closeTopmost = () => {
    const beside = document.elementFromPoint(2, 300);
    if (beside?.closest(".MuiModal-root"))
      for (const type of ["mousedown", "mouseup", "click"])
        beside.dispatchEvent(new MouseEvent(type, { bubbles: true }));
    return document.querySelectorAll(".MuiModal-root").length;
  };
  return expectSoon(() => page.evaluate(closeTopmost), 0);
}

/** Chooses an entry of a member's menu in the group's settings: a role, or "Remove". */
export async function changeMember(page: Page, group: string, userId: string, entry: string): Promise<void> {
  await page.getByRole("button", { name: /switch kb/ }).click();
  await page.getByRole("button", { name: `Settings of ${group}`, exact: true }).click();
  const member = page.getByRole("row").filter({ hasText: userId });
  await member.getByRole("button", { name: /Editor|Reader/ }).click();
  const answered = page.waitForResponse(/\/as\/groups\/\w+_users/);
  await page.getByRole("menuitem", { name: entry }).click();
  await answered;
  await closeDialogs(page);
}
