import { createContext, useContext } from "react";
import type { ConfirmOptions } from "./ConfirmDialog.tsx";

export interface ConfirmDialogControl {
  show: (options: ConfirmOptions) => void;
  /** Also clears the loading flag. */
  close: () => void;
  /** While loading, both buttons show a spinner and ignore clicks. */
  setLoading: (loading: boolean) => void;
}

export const ConfirmDialogContext = createContext<ConfirmDialogControl>({ show() {}, close() {}, setLoading() {} });

/** The page's one confirmation dialog. The record keeps its identity. */
export function useConfirmDialog(): ConfirmDialogControl {
  return useContext(ConfirmDialogContext);
}
