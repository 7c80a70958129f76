import Dialog from "@mui/material/Dialog";
import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { ArrowLeft, ChevronLeft, ChevronRight, Download } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { getFileNameFromUrl } from "../../../base/index.ts";
import { downloadObjectToArrayBuffer } from "./download.ts";
import { useText } from "../../texts/useText.ts";
import { DragLayer } from "../window/DragLayer.tsx";
import type { ImagesViewerOptions } from "./useImagesViewer.ts";
import { ZoomablePicture } from "./ZoomablePicture.tsx";

const Frame = styled(Dialog)({
  "& .MuiDialog-backdrop": { backgroundColor: "rgba(0, 0, 0, 0.75)" },
  "& .MuiDialog-paper": { overflow: "hidden", color: "white", background: "none" },
  "& .MuiIconButton-root": { color: "white", "&.Mui-disabled": { color: "white", opacity: 0.3 } },
});

const DragStrip = styled(DragLayer)({ flex: "0 0 32px", backgroundColor: "black" });

const TitleBar = styled("div")({
  display: "flex",
  flex: "0 0 64px",
  alignItems: "center",
  gap: 16,
  padding: "0 24px",
  backgroundColor: "black",
  "& > div": { flex: 1, minWidth: 0 },
  "& h2": {
    margin: 0,
    overflow: "hidden",
    fontSize: 16,
    fontWeight: 400,
    textOverflow: "ellipsis",
    whiteSpace: "nowrap",
  },
  "& small": { fontSize: 12 },
});

const ViewingRow = styled("div")({
  display: "flex",
  flex: 1,
  justifyContent: "space-between",
  minHeight: 0,
  margin: "38px 0 122px",
  "& > button": { flex: "0 0 110px", "& svg": { opacity: 0, transition: "opacity 0.5s" } },
  "&:hover > button svg, & > button:focus-visible svg": { opacity: 1 },
  // On a phone the picture would be smaller here than in its note. It fills the screen, with the buttons over it.
  "@media (width < 600px), (height < 600px)": {
    margin: 0,
    "& > button": { zIndex: 1, flexBasis: 60, padding: 0 },
    "& > button:first-of-type": { marginRight: -60 },
    "& > button:last-of-type": { marginLeft: -60 },
  },
});

/** The picture's size, 0 when it can't be had. Each address is fetched once. */
function useKilobytes(url: string | undefined): number {
  const asked = useRef(new Set<string>());
  const [sizes, setSizes] = useState<ReadonlyMap<string, number>>(new Map());
  useEffect(() => {
    if (!url || asked.current.has(url)) return;
    asked.current.add(url);
    void downloadObjectToArrayBuffer(url).then((file) =>
      setSizes((known) => new Map(known).set(url, (file?.buffer.byteLength ?? 0) / 1000)),
    );
  }, [url]);
  return (url && sizes.get(url)) || 0;
}

interface ImagesViewerDialogProps extends ImagesViewerOptions {
  open: boolean;
  onClose: () => void;
  onDownload?: (url: string, name: string) => void;
}

/** The pictures of a note, one at a time over the whole window. */
export function ImagesViewerDialog({ open, onClose, title, images, index, onDownload }: ImagesViewerDialogProps) {
  const text = useText();
  const [current, setCurrent] = useState(index);
  const [asked, setAsked] = useState({ open, index });
  if (asked.open !== open || asked.index !== index) {
    setAsked({ open, index });
    if (open) setCurrent(index);
  }
  const { src: url, fileName } = images[current] ?? {};
  const name = fileName || (url ? getFileNameFromUrl(url) : title) || "";
  const kilobytes = useKilobytes(open ? url : undefined);

  // On the document: a step button that has just become disabled takes the focus with it.
  const stepByKey = useEffectEvent(({ code }: KeyboardEvent) => {
    if (code === "ArrowLeft" && current > 0) setCurrent(current - 1);
    if (code === "ArrowRight" && current < images.length - 1) setCurrent(current + 1);
  });
  useEffect(() => {
    if (!open) return undefined;
    const listener = (event: KeyboardEvent) => stepByKey(event);
    document.addEventListener("keydown", listener);
    return () => document.removeEventListener("keydown", listener);
  }, [open]);

  return (
    <Frame fullScreen open={open} onClose={onClose} slotProps={{ paper: { "aria-label": name } }}>
      <DragStrip />
      <TitleBar>
        <IconButton aria-label={text("dialog.close")} onClick={onClose}>
          <ArrowLeft />
        </IconButton>
        <div>
          <h2>{name}</h2>
          {kilobytes > 0 && <small>{kilobytes}kb</small>}
        </div>
        {onDownload && url && (
          <IconButton aria-label={text("image.viewer.download")} onClick={() => onDownload(url, name)}>
            <Download />
          </IconButton>
        )}
      </TitleBar>
      <ViewingRow>
        <IconButton
          disableRipple
          aria-label={text("image.viewer.previous")}
          disabled={current <= 0}
          onClick={() => setCurrent(current - 1)}
        >
          <ChevronLeft size={60} strokeWidth={1} />
        </IconButton>
        {url && <ZoomablePicture key={`${current} ${url}`} url={url} name={name} />}
        <IconButton
          disableRipple
          aria-label={text("image.viewer.next")}
          disabled={current >= images.length - 1}
          onClick={() => setCurrent(current + 1)}
        >
          <ChevronRight size={60} strokeWidth={1} />
        </IconButton>
      </ViewingRow>
    </Frame>
  );
}
