import { forEachAsync } from "es-toolkit";
import { delay, Logger } from "../../../base/index.ts";
import { fitIntoFrame } from "./fitIntoFrame.ts";
import { fitOntoPages } from "./fitOntoPages.ts";
import { flattenFrame } from "./flattenFrame.ts";
import { PAPER } from "./paper.ts";
import { shrinkPhoto } from "./shrinkPhoto.ts";

const POLL_MS = 100;
/** What draws itself later, as the chart of a table does, is taken to be there after this long a quiet. */
const QUIET_MS = 300;
const MAX_WAIT_MS = 300_000;
/** Something that changes for ever, such as an animation, must not hold the export up that long. */
const MAX_RESTLESS_MS = 10_000;
const MAX_FILM_MS = 30_000;
/** While one is drawn, the next are read. Each takes a hundred megabytes. */
const PICTURES_AT_ONCE = 4;

/**
 * Also starts the pictures that would wait until they are scrolled to. Each is painted with the text around it: a large
 * one that is decoded beside it comes too late for the capture, and leaves a blank.
 */
function isLoading(page: HTMLElement): boolean {
  const pictures = [page, page.querySelector("iframe")?.contentDocument].flatMap((scope) => [
    ...(scope?.querySelectorAll("img") ?? []),
  ]);
  // Setting it again would pass for a change of the page.
  for (const image of pictures) if (image.decoding !== "sync") image.decoding = "sync";
  const missing = pictures.filter((image) => !image.complete);
  for (const image of missing) image.loading = "eager";
  return missing.length > 0 || page.querySelector(".editor-embed.loading, .box-math-loading") !== null;
}

/** A film has no size before it is read, and is drawn too late for the capture each time that it comes into view. */
async function showFirstPicture(player: HTMLMediaElement): Promise<void> {
  if (!player.error) {
    player.currentTime = 0.001;
    await new Promise((resolve) => {
      for (const event of ["seeked", "error"]) player.addEventListener(event, resolve, { once: true });
    });
  }
  // What can't be played gets a card of its file.
  while (player.parentElement?.ariaBusy) await delay(POLL_MS);
  if (!(player instanceof HTMLVideoElement) || player.error || player.videoWidth === 0) return;
  // A slow computer has found the picture before it can draw it.
  while (!(await createImageBitmap(player, 0, 0, 1, 1).catch(() => undefined))) await delay(POLL_MS);
  const picture = document.createElement("canvas");
  // Sharp on paper, too, but dozens of large films have room in the memory.
  const scale = Math.min(1, (2 * player.clientWidth) / player.videoWidth);
  Object.assign(picture, { width: player.videoWidth * scale, height: player.videoHeight * scale });
  picture.getContext("2d")?.drawImage(player, 0, 0, picture.width, picture.height);
  Object.assign(picture.style, { display: "block", width: `${player.clientWidth}px`, maxWidth: "100%" });
  player.replaceWith(picture);
}

/** Nobody can scroll a picture or a sheet of paper, so wide tables and long lines of code are made smaller. */
function shrinkWhatScrolls(page: HTMLElement): void {
  const scrollers = [...page.querySelectorAll<HTMLElement>(".editor-block *")]
    .filter((each) => each.clientWidth > 0 && each.scrollWidth > each.clientWidth + 1)
    .filter((each) => ["auto", "scroll"].includes(getComputedStyle(each).overflowX))
    .map((scroller) => ({ scroller, zoom: (scroller.clientWidth - 2) / scroller.scrollWidth }));
  for (const { scroller, zoom } of scrollers) {
    scroller.style.scrollbarWidth = "none";
    for (const child of scroller.children)
      if (child instanceof HTMLElement) child.style.zoom = String(Number(child.style.zoom || 1) * zoom);
  }
}

/** The main process gives up a page that it hasn't heard of for minutes, and a hundred photos take as long on a busy computer. */
function sayAlive(): void {
  window.orvApp.windowManager.sendMessage("onNoteShown");
}

/** A heading stays with what follows it. In front of a picture that fills a page it would get one for itself. */
function freeHeadings(page: HTMLElement): void {
  const isHeading = (element: Element | null) => !!element?.matches("[class*=editor-heading-]");
  for (const picture of page.querySelectorAll(".embed-block")) {
    const heading = picture.previousElementSibling;
    if (!(heading instanceof HTMLElement) || !isHeading(heading)) continue;
    let first: Element = heading;
    while (first.previousElementSibling && isHeading(first.previousElementSibling))
      first = first.previousElementSibling;
    const height = picture.getBoundingClientRect().bottom - first.getBoundingClientRect().top;
    if (height > PAPER.heightPx) heading.style.breakAfter = "auto";
  }
}

async function prepareForPaper(page: HTMLElement): Promise<void> {
  // What is left is the frame of a legacy note.
  const flattened = await Promise.all([...page.querySelectorAll("iframe")].map(flattenFrame));
  const report = (err: unknown) => Logger.warn("failed to fit a picture for paper", { err });
  const fitPicture = async (image: HTMLImageElement) => {
    sayAlive();
    await shrinkPhoto(image);
    await fitOntoPages(image);
  };
  const pictures = [...page.querySelectorAll("img"), ...flattened.flat()];
  await forEachAsync(pictures, (image) => fitPicture(image).catch(report), { concurrency: PICTURES_AT_ONCE });
  for (const drawing of page.querySelectorAll<SVGSVGElement>("[data-code] svg:not(svg svg)"))
    await fitOntoPages(drawing).catch(report);
  freeHeadings(page);
}

/**
 * Waits for the note's pictures and drawings, then tells the main process its height and lets it scroll the page.
 * Embedded web pages are taken out.
 */
export async function reportWhenComplete(page: HTMLElement, isForPaper: boolean): Promise<void> {
  sayAlive();
  const start = performance.now();
  let lastChange = start;
  let lastLoading = start;
  const observer = new MutationObserver(() => (lastChange = performance.now()));
  observer.observe(page, { subtree: true, childList: true, attributes: true });
  for (let now = start; now - start < MAX_WAIT_MS; now = performance.now()) {
    for (const frame of page.querySelectorAll("iframe")) frame.closest(".editor-block")?.remove();
    for (const frame of page.querySelectorAll("iframe")) if (!fitIntoFrame(frame)) lastChange = now;
    if (isLoading(page)) lastChange = lastLoading = now;
    // Not among what loads: a grammar that fails never answers.
    if (page.querySelector(".editor-code-colors-pending")) lastChange = now;
    if (now - lastChange >= QUIET_MS || now - lastLoading >= MAX_RESTLESS_MS) break;
    await delay(POLL_MS);
  }
  observer.disconnect();
  const players = [...page.querySelectorAll<HTMLMediaElement>("video, audio")];
  await Promise.race([Promise.all(players.map(showFirstPicture)), delay(MAX_FILM_MS)]);
  if (isForPaper) await prepareForPaper(page);
  await document.fonts.ready;
  shrinkWhatScrolls(page);
  // The lines between columns don't get thinner than a pixel, so a table may need more room than that.
  shrinkWhatScrolls(page);
  Object.assign(window, { scrollContainer: page, viewPageScrollToTop: (top: number) => page.scrollTo({ top }) });
  // The scroll height is never less than the window's, and a short note makes a short picture.
  const contentEnd = page.lastElementChild?.getBoundingClientRect().bottom ?? 0;
  const height = contentEnd + page.scrollTop + Number.parseFloat(getComputedStyle(page).paddingBottom);
  window.orvApp.windowManager.sendMessage("onNoteLoaded", Math.min(Math.ceil(height), page.scrollHeight));
}
