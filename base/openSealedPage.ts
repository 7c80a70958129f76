/** A page of the build, so that it has the policy that it names, and not that of the page which opens it. */
const SEALED_PAGE_URL = "/packages/sealedPage.html";

/**
 * Runs a script that deals with what comes from anybody, in a hidden frame. It has no origin, and thereby a process of its
 * own where the browser has such, and can load nothing: the page passes it all code, which so comes from the offline cache.
 * @returns Where the script runs. It hears nobody but the page, which is its parent's parent. Nothing when it fails, or
 * doesn't begin in time.
 */
export function openSealedPage(frame: HTMLIFrameElement, code: Blob, timeoutMs: number): Promise<Window | undefined> {
  // Whoever shows this page in a frame can lead the frames in it elsewhere. Without an origin it can't see where they are.
  const isOurs = () => origin === "null" || frame.contentDocument?.URL === frame.src;
  // There is none in the browser's own page about a failure, of which nothing but the number of frames may be read.
  const findSealed = () => (isOurs() && frame.contentWindow?.length ? frame.contentWindow[0] : undefined);
  return new Promise((resolve) => {
    const end = (opened?: Window) => {
      clearTimeout(timer);
      removeEventListener("message", listener);
      resolve(opened);
    };
    const listener = ({ source, data }: MessageEvent) => {
      const sealed = findSealed();
      // The first word is whether the code has run to its end.
      if (sealed && source === sealed) end(data === true ? sealed : undefined);
    };
    const timer = setTimeout(end, timeoutMs);
    addEventListener("message", listener);
    // The frame inside has loaded, too, by then.
    const pass = () => {
      const sealed = findSealed();
      if (sealed) sealed.postMessage(code, "*");
      else end();
    };
    frame.addEventListener("load", pass, { once: true });
    frame.inert = true;
    // The server overrules a proxy that forbids frames. That would forbid some, were this page in one itself.
    frame.src = top === window ? SEALED_PAGE_URL : `${SEALED_PAGE_URL}?framed=1`;
    document.body.append(frame);
  });
}
