import axe from "axe-core";
import type { Page } from "playwright-core";
import { expect } from "vitest";

async function findInPage(page: Page): Promise<string[]> {
  if (!(await page.evaluate(() => "axe" in window))) await page.evaluate(axe.source);
  return page.evaluate(async () => {
    const { violations } = await (Reflect.get(window, "axe") as typeof axe).run({ resultTypes: ["violations"] });
    return violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`);
  });
}

/** Polled, because colours fade. */
export function expectNoAxeFindings(page: Page, where = ""): Promise<void> {
  return expect.poll(() => findInPage(page), { message: where }).toEqual([]);
}

export async function setColorScheme(page: Page, colorScheme: "light" | "dark"): Promise<void> {
  await page.emulateMedia({ colorScheme });
  await page.waitForFunction((scheme) => document.documentElement.style.colorScheme === scheme, colorScheme);
}

export async function expectNoAxeFindingsInBothThemes(page: Page, where: string): Promise<void> {
  for (const scheme of ["dark", "light"] as const) {
    await setColorScheme(page, scheme);
    await expectNoAxeFindings(page, `${where}, ${scheme}`);
  }
}
