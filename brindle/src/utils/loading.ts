/** Loads under way, by element id: later callers share the outcome of the first. */
const runningLoads = new Map<string, Promise<void>>();

function loadOnce(url: string, id: string, element: HTMLElement): Promise<void> {
  const running = runningLoads.get(id);
  if (running) return running;
  // Not any element with the id: a note can choose the ids of its blocks and boxes.
  if (document.querySelector(`${element.localName}#${CSS.escape(id)}`)) return Promise.resolve();

  const load = new Promise<void>((resolve, reject) => {
    element.addEventListener("load", () => resolve());
    element.addEventListener("error", () => {
      // Left in the page, the element would pass for a finished load.
      element.remove();
      reject(new URIError(`The script ${url} didn't load correctly.`));
    });
  }).finally(() => runningLoads.delete(id));
  runningLoads.set(id, load);
  element.id = id;
  document.head.append(element);
  return load;
}

/** Loads a script once per id. After a failure the next call tries again. One with another digest fails to load. */
export function loadJsPromise(url: string, id: string, integrity?: string): Promise<void> {
  const check = integrity && { integrity, crossOrigin: "anonymous" };
  return loadOnce(url, id, Object.assign(document.createElement("script"), { async: true, ...check, src: url }));
}

/** Loads a stylesheet once per id. After a failure the next call tries again. */
export function loadCssPromise(url: string, id: string): Promise<void> {
  return loadOnce(url, id, Object.assign(document.createElement("link"), { rel: "stylesheet", href: url }));
}
