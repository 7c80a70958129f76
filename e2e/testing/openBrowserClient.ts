import { type BrowserContext, type BrowserContextOptions, chromium, type Page } from "playwright-core";
import { launchOptionsForTests } from "../../scripts/launchOptionsForTests.ts";

export interface BrowserClient {
  page: Page;
  context: BrowserContext;
  dispose(): Promise<void>;
}

/** The browser deployment at a server's address, in a browser of its own. The caller disposes of it. */
export async function openBrowserClient(
  url: string,
  options: BrowserContextOptions = {},
  launch = () => chromium.launch(launchOptionsForTests()),
): Promise<BrowserClient> {
  const browser = await launch();
  try {
    const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, locale: "en-US", ...options });
    // Several clients start at once, on a machine that may be busy.
    context.setDefaultTimeout(60_000);
    const page = await context.newPage();
    await page.goto(url);
    return { page, context, dispose: () => browser.close() };
  } catch (error) {
    await browser.close();
    throw error;
  }
}
