// How an editor gets the frame for its diagram editor from the window's one dialog.
import { action, observable } from "mobx";

export interface DrawIoRequest {
  fulfil: (frame: HTMLIFrameElement) => void;
  /** The diagram editor has reported that it is ready. */
  ready: boolean;
}

/** The dialog is open while there is one. */
export const drawIoRequest = observable.box<DrawIoRequest | null>(null, { deep: false });

const setRequest = action((request: DrawIoRequest | null) => drawIoRequest.set(request));

/** Never settles when the dialog is closed, or asked for again, before it shows. */
export function showDrawIoDialog(): Promise<HTMLIFrameElement> {
  return new Promise((fulfil) => setRequest({ fulfil, ready: false }));
}

export function endInitDrawIo(): void {
  const request = drawIoRequest.get();
  if (request) setRequest({ ...request, ready: true });
}

export function closeDrawIoDialog(): void {
  setRequest(null);
}
