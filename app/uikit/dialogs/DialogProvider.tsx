import { type ReactNode, useMemo, useState } from "react";
import { ImagesViewerProvider } from "../imageViewer/ImagesViewerProvider.tsx";
import { ConfirmDialog, type ConfirmOptions } from "./ConfirmDialog.tsx";
import { ConfirmDialogContext, type ConfirmDialogControl } from "./useConfirmDialog.ts";

/** Holds the dialogs that serve the whole page. Mounted once, inside the theme. */
export function DialogProvider({ children }: { children: ReactNode }) {
  const [open, setOpen] = useState(false);
  const [loading, setLoading] = useState(false);
  // Kept after closing, so that the dialog keeps its texts while it fades out.
  const [options, setOptions] = useState<ConfirmOptions>({});

  const confirm = useMemo<ConfirmDialogControl>(
    () => ({
      show(next) {
        setOptions(next);
        setOpen(true);
      },
      close() {
        setOpen(false);
        setLoading(false);
      },
      setLoading,
    }),
    [],
  );

  return (
    <ConfirmDialogContext value={confirm}>
      <ImagesViewerProvider>{children}</ImagesViewerProvider>
      <ConfirmDialog {...options} open={open} loading={loading} onClose={confirm.close} />
    </ConfirmDialogContext>
  );
}
