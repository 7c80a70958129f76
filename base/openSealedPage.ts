/**
 * Opens a hidden page for a script that deals with what comes from anybody. The script's frame has no origin, and thereby a
 * process of its own. The policy comes on top of the page's own, which both frames inherit. It stands in the outer one: where
 * a frame without an origin adds a policy, Safari no longer knows what "self" is in the inherited one. Nor does Firefox inside
 * a "srcdoc", so the outer page is written.
 */
export function openSealedPage(frame: HTMLIFrameElement, policy: string, script: string): void {
  frame.inert = true;
  document.body.append(frame);
  const page = frame.contentDocument;
  page?.open();
  page?.write(`<!doctype html><meta http-equiv="Content-Security-Policy" content="${policy}">
    <iframe sandbox="allow-scripts" style="position: fixed; inset: 0; width: 100%; height: 100%; border: 0"
      srcdoc="<!doctype html><body>${script}"></iframe>`);
  page?.close();
}

/** Where the script runs. From there, the page is the parent's parent. */
export const getSealedWindow = (frame: HTMLIFrameElement): Window | undefined => frame.contentWindow?.[0];
