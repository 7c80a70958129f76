import { fetchScript, Locker, openSealedPage } from "../../../../base/index.ts";
import type { OfficeAnswer, OfficeKind, OfficeRequest } from "./officeRequests.ts";

/** Built from officeFrame.ts, and served beside the packages that pages load on first use. */
const OFFICE_FRAME_URL = "/packages/officeFrame.js";

/** On a busy machine a frame takes seconds to open. */
const OPEN_TIMEOUT_MS = 30_000;
/** Honest files take a second or two, and long slide shows some more. */
const DRAW_TIMEOUT_MS = 60_000;
const MOST_BYTES = 100_000_000;
/** In characters, most of them pictures. */
const MOST_MARKUP = 75_000_000;

/** Whoever shows the page gives it neither scripts nor an origin. It fetches nothing either. */
const PAGE_POLICY = "default-src 'none'; img-src data:; font-src data:; style-src 'unsafe-inline'";
const PAGE_HEAD = `<!doctype html><meta http-equiv="Content-Security-Policy" content="${PAGE_POLICY}">`;
/** A click can always lead a page itself elsewhere, unless it lies in a frame of a page whose policy allows no other. */
const HOLDER_LOOKS = "iframe { position: fixed; inset: 0; width: 100%; height: 100%; border: 0 }";

/** What isn't drawn is named in its place. */
const writeLooks = (leftOut: string) => `
  .left-out { display: grid; place-items: center; overflow: hidden; min-height: 32px; padding: 0 8px; border: 1px dashed #888; background: #f6f6f6; color: #555; font: 13px Arial, sans-serif; }
  .left-out::before { content: ${JSON.stringify(leftOut)}; }`;

/** Nobody has made this file's preview impossible but the file itself. */
export class UnreadableFileError extends Error {}

const queue = new Locker();

/** The next message of the frame; nothing when none comes in time. */
function nextMessage(sealed: Window, timeoutMs: number): Promise<unknown> {
  return new Promise((resolve) => {
    const end = (data?: unknown) => {
      clearTimeout(timer);
      removeEventListener("message", listener);
      resolve(data);
    };
    const listener = ({ source, data }: MessageEvent) => source === sealed && end(data);
    const timer = setTimeout(end, timeoutMs);
    addEventListener("message", listener);
  });
}

async function askFrame(request: OfficeRequest): Promise<string> {
  const frame = document.createElement("iframe");
  frame.style.cssText = "position: fixed; left: -3000px; width: 1000px; height: 1000px; visibility: hidden";
  try {
    const sealed = await openSealedPage(frame, await fetchScript(OFFICE_FRAME_URL), OPEN_TIMEOUT_MS);
    if (!sealed) throw new Error("The frame for office files didn't open.");
    sealed.postMessage(request, "*");
    const answer = (await nextMessage(sealed, DRAW_TIMEOUT_MS)) as OfficeAnswer | undefined;
    if (!answer) throw new UnreadableFileError("it takes too long");
    if ("failure" in answer) throw new UnreadableFileError(answer.failure);
    if (answer.markup.length > MOST_MARKUP) throw new UnreadableFileError("it is too large");
    return answer.markup;
  } finally {
    frame.remove();
  }
}

/**
 * A page that looks like a Word, Excel or PowerPoint file. The file comes from anybody, so it is read in a frame with an
 * origin and thereby a process of its own, which can reach nothing and is ended when it takes too long.
 * @param isNeeded Asked when its turn has come: files that take long may stand in a note that is closed by then.
 * @throws UnreadableFileError
 */
export async function drawOfficeFile(
  bytes: Blob,
  kind: OfficeKind,
  leftOut: string,
  isNeeded = () => true,
): Promise<string> {
  if (bytes.size > MOST_BYTES) throw new UnreadableFileError("it is too large");
  const markup = await queue.run(() => {
    if (!isNeeded()) throw new Error("The preview is not needed any more.");
    return askFrame({ kind, bytes });
  });
  const page = `${PAGE_HEAD}<style>${writeLooks(leftOut)}</style>${markup}`;
  return `${PAGE_HEAD}<style>${HOLDER_LOOKS}</style><iframe srcdoc="${page.replaceAll("&", "&amp;").replaceAll('"', "&quot;")}"></iframe>`;
}
