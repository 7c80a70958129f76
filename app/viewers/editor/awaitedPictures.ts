// Pictures that are open in the image editor's window. It gives each back through a function of this page, which has to
// be there after a reload too.
import type { NoteKey } from "./noteUpdates.ts";

/** Where a picture came from. Its elements may be gone by the time that it comes back. */
export interface PictureOrigin extends NoteKey {
  blockId: string;
  source: string;
  /** Among the pictures of its block. */
  index: number;
  naturalWidth: number;
  /** The media type of its file. */
  type: string;
}

/** Begins the name of the function, under which the origin is stored as well. */
const PREFIX = "callback_";

/** A failure keeps the editor's window open, and the function with it, for another try. */
function offerReturn(name: string, origin: PictureOrigin): void {
  const takeBack = async (dataUrl: string | null) => {
    if (dataUrl) await (await import("./editImage.ts")).putBack(origin, dataUrl);
    sessionStorage.removeItem(name);
    Reflect.deleteProperty(window, name);
  };
  Reflect.set(window, name, takeBack);
}

/** @returns The name of the function that takes the picture back. */
export function awaitPicture(origin: PictureOrigin): string {
  const name = `${PREFIX}${Date.now()}`;
  sessionStorage.setItem(name, JSON.stringify(origin));
  offerReturn(name, origin);
  return name;
}

/** For a page that starts, perhaps again. */
export function awaitPicturesAgain(): void {
  for (const [name, origin] of Object.entries<string>(sessionStorage))
    if (name.startsWith(PREFIX)) offerReturn(name, JSON.parse(origin) as PictureOrigin);
}
