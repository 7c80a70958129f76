import { observer } from "mobx-react-lite";
import { closeFilePreview, outsideEdits, shownPreview } from "./fileRequests.ts";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const FilePreviewDialog = lazyComponent(async () => (await import("./FilePreviewDialog.tsx")).FilePreviewDialog);
const WatchFileDialog = lazyComponent(async () => (await import("./WatchFileDialog.tsx")).WatchFileDialog);

/** Mounted once in a window. */
export const FileDialogs = observer(function FileDialogs() {
  const preview = shownPreview.get();
  const edit = outsideEdits.at(-1);
  return (
    <>
      {preview && <FilePreviewDialog key={preview.resourceUrl} {...preview} onClose={closeFilePreview} />}
      {edit && <WatchFileDialog key={edit.watchKey} edit={edit} />}
    </>
  );
});
