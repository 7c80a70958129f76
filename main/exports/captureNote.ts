import { PassThrough } from "node:stream";
import { buffer } from "node:stream/consumers";
import type { PNG } from "pngjs";
import type { ShellWindow } from "../shell/Shell.ts";

/** Two frames, so that the first has been painted. The timer serves a window that gets no frames. */
const WAIT_FOR_PAINT = `new Promise((done) => {
  requestAnimationFrame(() => requestAnimationFrame(() => done()));
  setTimeout(done, 500);
})`;

/**
 * Scrolls through the export page and joins its screens into one PNG, at the screen's pixel ratio.
 * @param onScreen Is told which part of them, up to 1, has been taken.
 */
export async function captureNote(
  window: Pick<ShellWindow, "evaluate" | "capture">,
  heightPx: number,
  onScreen?: (part: number) => void,
): Promise<Buffer> {
  const { PNG } = await import("pngjs");
  // A page that the user has zoomed sees less of itself in the same window.
  const viewHeight = Number(await window.evaluate("innerHeight"));
  const pageCount = Math.ceil(heightPx / viewHeight);
  let picture: PNG | undefined;
  for (let page = 0; page < pageCount; page++) {
    const wanted = Math.max(0, Math.min(page * viewHeight, heightPx - viewHeight));
    await window.evaluate(`window.viewPageScrollToTop(${wanted}), ${WAIT_FOR_PAINT}`);
    const offset = Number(await window.evaluate("window.scrollContainer.scrollTop"));
    const screen = PNG.sync.read(Buffer.from(await window.capture()));
    const scale = screen.height / viewHeight;
    picture ??= new PNG({
      width: screen.width,
      height: Math.floor(heightPx * scale),
      filterType: 2,
      deflateLevel: 6,
      deflateStrategy: 0,
    });
    const top = Math.round(offset * scale);
    const rows = Math.min(screen.height, picture.height - top);
    PNG.bitblt(screen, picture, 0, 0, picture.width, rows, 0, top);
    onScreen?.((page + 1) / pageCount);
  }
  if (!picture) throw new Error("the note has no height");
  const encoded = new PassThrough();
  picture.on("error", (error) => encoded.destroy(error));
  return buffer(picture.pack().pipe(encoded));
}
