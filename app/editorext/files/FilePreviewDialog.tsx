import Dialog from "@mui/material/Dialog";
import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { ArrowLeft } from "lucide-react";
import { useEffect, useState } from "react";
import { getFileExt } from "../../../base/index.ts";
import { downloadObjectToArrayBuffer } from "../../uikit/imageViewer/download.ts";
import { formatBytes } from "../../store/files/formatBytes.ts";
import { useText } from "../../texts/useText.ts";
import { Loading } from "../../uikit/controls/Loading.tsx";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { WindowHeader } from "../../uikit/window/WindowHeader.tsx";
import type { PreviewRequest } from "./fileRequests.ts";
import { UnreadableFileError } from "./office/drawOfficeFile.ts";
import { openPreview } from "./openPreview.ts";
import type { PreviewContent } from "./previewAddresses.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";

const TitleBar = styled("div")({
  display: "flex",
  flex: "0 0 56px",
  alignItems: "center",
  gap: 12,
  padding: "0 24px 8px 12px",
  "& > .about": { flex: 1, minWidth: 0 },
  "& h2": {
    margin: 0,
    overflow: "hidden",
    fontSize: 16,
    fontWeight: 400,
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
  },
  "& small": { fontSize: 12, opacity: 0.7 },
});

const Stage = styled("div")({
  display: "grid",
  flex: 1,
  gridTemplate: "100% / 100%",
  placeItems: "center",
  minHeight: 0,
  "& iframe": { width: "100%", height: "100%", border: 0 },
});

function PreviewFrame({ resourceUrl, fileName }: PreviewRequest) {
  const text = useText();
  const [shown, setShown] = useState<PreviewContent | { error: unknown }>();
  useEffect(() => {
    let isOpen = true;
    const opening = openPreview(resourceUrl, fileName, "fullscreen", () => isOpen).then(
      (preview) => {
        setShown(preview);
        return "release" in preview ? preview.release : undefined;
      },
      (error: unknown) => {
        if (isOpen) setShown({ error });
      },
    );
    return () => {
      isOpen = false;
      void opening.then((release) => release?.());
    };
  }, [resourceUrl, fileName]);

  if (!shown) return <Loading size={32} />;
  if ("error" in shown) {
    const { error } = shown;
    const message =
      error instanceof UnreadableFileError
        ? text("error.noPreview", { fileName })
        : text("error.failedToDownloadFile", { message: describeFailure(error) });
    return <div role="alert">{message}</div>;
  }
  if ("html" in shown) return <iframe sandbox="" srcDoc={shown.html} title={fileName} />;
  // oxlint-disable-next-line react/iframe-missing-sandbox -- the browser's PDF viewer does not run in a sandbox
  return <iframe src={shown.iframeUrl} title={fileName} />;
}

async function saveFile({ resourceUrl, fileName }: PreviewRequest): Promise<void> {
  const file = await downloadObjectToArrayBuffer(resourceUrl);
  if (!file) throw new Error(fileName);
  await window.orvApp.utils.shell.saveFile(new Uint8Array(file.buffer), getFileExt(fileName) || file.ext, fileName);
}

/** A PDF or an office document over the whole window. */
export function FilePreviewDialog({ onClose, ...request }: PreviewRequest & { onClose: () => void }) {
  const text = useText();
  const [isSaving, setSaving] = useState(false);
  const save = () => {
    setSaving(true);
    toastOnError(
      saveFile(request).finally(() => setSaving(false)),
      "error.failedToDownloadFile",
    );
  };
  return (
    <Dialog open fullScreen onClose={onClose} slotProps={{ paper: { "aria-label": request.fileName } }}>
      <WindowHeader withDragLayer />
      <TitleBar>
        <IconButton aria-label={text("button.back")} onClick={onClose}>
          <ArrowLeft size={20} />
        </IconButton>
        <div className="about">
          <h2>{request.fileName}</h2>
          <small>{formatBytes(request.fileSize ?? 0)}</small>
        </div>
        <NormalButton loading={isSaving} onClick={save}>
          {text("button.download")}
        </NormalButton>
      </TitleBar>
      <Stage>
        <PreviewFrame {...request} />
      </Stage>
    </Dialog>
  );
}
