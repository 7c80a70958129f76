import { type ReactNode, useMemo, useState } from "react";
import { saveImageToFile } from "./download.ts";
import { ImagesViewerDialog } from "./ImagesViewerDialog.tsx";
import { ImagesViewerContext, type ImagesViewerControl, type ImagesViewerOptions } from "./useImagesViewer.ts";

export function ImagesViewerProvider({ children }: { children: ReactNode }) {
  const [open, setOpen] = useState(false);
  // Kept after closing, so that the picture stays while the viewer fades out.
  const [options, setOptions] = useState<ImagesViewerOptions>({ images: [], index: 0 });

  const viewer = useMemo<ImagesViewerControl>(
    () => ({
      show(next) {
        setOptions(next);
        setOpen(true);
      },
      hide: () => setOpen(false),
    }),
    [],
  );

  return (
    <ImagesViewerContext value={viewer}>
      {children}
      <ImagesViewerDialog {...options} open={open} onClose={viewer.hide} onDownload={saveImageToFile} />
    </ImagesViewerContext>
  );
}
