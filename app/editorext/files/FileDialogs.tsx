import { observer } from "mobx-react-lite";
import { lazy, Suspense } from "react";
import { closeFilePreview, outsideEdits, shownPreview } from "./fileRequests.ts";

const FilePreviewDialog = lazy(async () => ({ default: (await import("./FilePreviewDialog.tsx")).FilePreviewDialog }));
const WatchFileDialog = lazy(async () => ({ default: (await import("./WatchFileDialog.tsx")).WatchFileDialog }));

/** Mounted once in a window. */
export const FileDialogs = observer(function FileDialogs() {
  const preview = shownPreview.get();
  const edit = outsideEdits.at(-1);
  return (
    <Suspense>
      {preview && <FilePreviewDialog key={preview.resourceUrl} {...preview} onClose={closeFilePreview} />}
      {edit && <WatchFileDialog key={edit.watchKey} edit={edit} />}
    </Suspense>
  );
});
