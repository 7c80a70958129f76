import type { OptionsObject, SnackbarKey } from "notistack";
import type { ReactNode } from "react";
import { Emitter } from "../../../base/index.ts";

export interface SnackbarOptions extends Pick<
  OptionsObject,
  "variant" | "anchorOrigin" | "TransitionComponent" | "autoHideDuration" | "persist" | "key" | "action" | "className"
> {
  /** A toast is a pill, tips are a coloured bar; without a type the notice is a plain snackbar. */
  type?: "toast" | "tips";
}

/** Links any code to the one `SnackbarHost`. It imports no view, so that the store can raise a notice. */
export const snackbarBus = new Emitter<{
  showSnackbar: [content: ReactNode, options: SnackbarOptions, onQueued: (key: SnackbarKey) => void];
  closeSnackbar: [key: SnackbarKey];
}>();

/** Resolves with the notice's key once the host has queued it; never, on a page without a host. */
export function showSnackbar(content: ReactNode, options: SnackbarOptions = {}): Promise<SnackbarKey> {
  return new Promise((resolve) => snackbarBus.emit("showSnackbar", content, options, resolve));
}

export function closeSnackbar(key: SnackbarKey): void {
  snackbarBus.emit("closeSnackbar", key);
}
