// A page may hold what is nowhere else: the last words, a file on its way into a note, an edited picture. Whatever ends
// a page (its own close button, the user's Quit, a sign-out) asks it first, and only here.
import { delay } from "../../base/index.ts";
import type { PageAnswer } from "../bridge/OrvApp.ts";
import type { Translator } from "../menu/Translator.ts";
import type { Shell, ShellWindow } from "../shell/Shell.ts";

type Page = Pick<ShellWindow, "evaluate" | "events" | "focus" | "destroy">;

interface PageOptions {
  /** Ends with it, and holds changes that only it can take. */
  parent?: Page;
  /** Takes the place of closing the window, and answers whether it did. */
  stays?: () => boolean;
}

interface QuitContext {
  shell: Pick<Shell, "quit" | "showNotification">;
  translator: Translator;
}

const CHECK_EVERY_MS = 500;
/** A page that hangs must not keep the user from closing or quitting: its end takes less than 15 s with the question before. */
const ANSWER_MS = 3000;
const END_MS = 10_500;
/** Early enough for one that stands still for 3 s at a time: it may hear a call only after two of its standstills. */
const LEAVE_AFTER_MS = 4000;
/** Chromium writes its local storage a second after a change, and may end before it has. */
const WRITE_MS = 2000;
/**
 * At its "pagehide" a page leaves behind in the local storage what the disk hasn't taken yet. A busy one gets no turn for that
 * while it is being closed, so it hears the event before, too. Tells whether there is more text now: a number is only the time
 * at which a window has closed. From then on nothing can be typed there, since a note leaves its text only once.
 */
const LEAVE_SCRIPT = `window.pageEnding && (() => {
  const countLetters = () => Object.values(localStorage).filter(isNaN).join("").length;
  const before = countLetters();
  dispatchEvent(new PageTransitionEvent("pagehide"));
  if (countLetters() <= before) return false;
  document.documentElement.inert = true;
  // A frame that has the focus would still get the keys.
  document.activeElement?.blur();
  return true;
})()`;

const pages = new Map<Page, PageOptions>();
let isWaiting = false;

/** A page that cannot answer has nothing left to lose. */
async function ask(page: Page): Promise<PageAnswer> {
  const answer = page.evaluate("window.pageEnding?.mayEnd()").catch(() => {}) as Promise<PageAnswer | undefined>;
  return (await Promise.race([answer, delay(ANSWER_MS)])) || "yes";
}

/** Asks them all. The window of one that answers so, and tells the person why, comes to the front. */
async function askAll(asked: Page[], raised: PageAnswer[] = ["asks"]): Promise<PageAnswer> {
  const answers = await Promise.all(asked.map(ask));
  asked[answers.findIndex((answer) => raised.includes(answer))]?.focus();
  return (["asks", "busy"] as const).find((answer) => answers.includes(answer)) ?? "yes";
}

/** Lets the page save and lock its notes, then closes its window. */
async function end(page: Page): Promise<void> {
  const saving = page.evaluate("window.pageEnding?.end()").catch(() => {});
  const leave = async () => {
    await Promise.race([saving, delay(LEAVE_AFTER_MS)]);
    const hasLeftText = await page.evaluate(LEAVE_SCRIPT);
    if (hasLeftText === true) await delay(WRITE_MS);
  };
  await Promise.race([Promise.all([saving, leave().catch(() => {})]), delay(END_MS)]);
  page.destroy();
}

/** From now on the window closes only when its page agrees, unless the application quits. */
export function askBeforeClosing(shell: Pick<Shell, "isQuitting">, page: Page, options: PageOptions = {}): void {
  pages.set(page, options);
  page.events.on("closed", () => pages.delete(page));
  let isClosing = false;
  const close = async () => {
    if (!shell.isQuitting()) {
      if (options.stays?.()) return void ask(page);
      const children = Array.from(pages).flatMap(([child, { parent }]) => (parent === page ? [child] : []));
      if ((await askAll([page, ...children])) !== "yes") return;
    }
    await end(page);
  };
  page.events.on("closeRequested", (cancel) => {
    cancel();
    if (isClosing) return;
    isClosing = true;
    void close().finally(() => (isClosing = false));
  });
}

/**
 * Ends all pages but this one and the main window's, which goes to the login page by itself.
 *
 * @param isCertain Ends them also when one of them objects.
 * @returns Whether they have ended.
 */
export async function endOtherPages(own: Page | undefined, isCertain: boolean): Promise<boolean> {
  const others = Array.from(pages).flatMap(([page, { stays }]) => (page === own || stays ? [] : [page]));
  if (!isCertain && (await askAll(others, ["asks", "busy"])) !== "yes") return false;
  await Promise.all(others.map(end));
  return true;
}

/**
 * Quits when the last upload has ended; asked a second time, at once.
 *
 * @returns False when a picture that is being edited has called it off.
 */
export async function quitWhenSaved({ shell, translator }: QuitContext): Promise<boolean> {
  if (!isWaiting) {
    isWaiting = true;
    let answer = await askAll([...pages.keys()]);
    if (answer === "busy") shell.showNotification(translator.text("app.name"), translator.text("quit.afterUploads"));
    while (answer === "busy") {
      await delay(CHECK_EVERY_MS);
      answer = await askAll([...pages.keys()]);
    }
    isWaiting = false;
    if (answer === "asks") return false;
  }
  shell.quit();
  return true;
}
