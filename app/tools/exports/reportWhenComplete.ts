import { delay } from "../../../base/index.ts";

const POLL_MS = 100;
/** Formulas, code colours and charts arrive on their own. They are taken to be there after this long a quiet. */
const QUIET_MS = 300;
const MAX_WAIT_MS = 300_000;
/** Something that changes for ever, such as an animation, must not hold the export up that long. */
const MAX_RESTLESS_MS = 10_000;

/** Also starts the pictures that would wait until they are scrolled to. */
function isLoading(page: HTMLElement): boolean {
  const pictures = [...page.querySelectorAll("img")].filter((image) => !image.complete);
  for (const image of pictures) image.loading = "eager";
  return pictures.length > 0 || page.querySelector(".editor-embed.loading") !== null;
}

/**
 * Waits for the note's pictures and drawings, then tells the main process its height and lets it scroll the page.
 * Embedded web pages are taken out.
 */
export async function reportWhenComplete(page: HTMLElement): Promise<void> {
  const start = performance.now();
  let lastChange = start;
  let lastLoading = start;
  const observer = new MutationObserver(() => (lastChange = performance.now()));
  observer.observe(page, { subtree: true, childList: true, attributes: true });
  for (let now = start; now - start < MAX_WAIT_MS; now = performance.now()) {
    for (const frame of page.querySelectorAll("iframe")) frame.closest(".editor-block")?.remove();
    if (isLoading(page)) lastChange = lastLoading = now;
    if (now - lastChange >= QUIET_MS || now - lastLoading >= MAX_RESTLESS_MS) break;
    await delay(POLL_MS);
  }
  observer.disconnect();
  await document.fonts.ready;
  Object.assign(window, { scrollContainer: page, viewPageScrollToTop: (top: number) => page.scrollTo({ top }) });
  // The scroll height is never less than the window's, and a short note makes a short picture.
  const contentEnd = page.lastElementChild?.getBoundingClientRect().bottom ?? 0;
  const height = contentEnd + page.scrollTop + Number.parseFloat(getComputedStyle(page).paddingBottom);
  window.orvApp.windowManager.sendMessage("onNoteLoaded", Math.min(Math.ceil(height), page.scrollHeight));
}
