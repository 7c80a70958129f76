// A file on its way into a note is only in its page, so the user's Quit waits for it.
import { delay } from "../../base/index.ts";
import type { Translator } from "../menu/Translator.ts";
import type { Shell, ShellWindow } from "../shell/Shell.ts";

interface QuitContext {
  shell: Pick<Shell, "quit" | "showNotification">;
  translator: Translator;
}

type Page = Pick<ShellWindow, "evaluate" | "events">;

const CHECK_EVERY_MS = 500;
/** A page that hangs must not keep the user from quitting. */
const ANSWER_MS = 3000;

const pages = new Set<Page>();
let isWaiting = false;

export function askBeforeQuit(page: Page): void {
  pages.add(page);
  page.events.on("closed", () => pages.delete(page));
}

async function isUploading(): Promise<boolean> {
  // A page that cannot answer has no editor either.
  const ask = (page: Page) => page.evaluate("window.isUploadingFiles?.()").catch(() => false);
  const answers = await Promise.all([...pages].map((page) => Promise.race([ask(page), delay(ANSWER_MS)])));
  return answers.includes(true);
}

/** Asked a second time, it quits at once. */
export async function quitAfterUploads({ shell, translator }: QuitContext): Promise<void> {
  if (!isWaiting && (await isUploading())) {
    isWaiting = true;
    shell.showNotification(translator.text("app.name"), translator.text("quit.afterUploads"));
    while (await isUploading()) await delay(CHECK_EVERY_MS);
    isWaiting = false;
  }
  shell.quit();
}
