import ButtonBase from "@mui/material/ButtonBase";
import LinearProgress from "@mui/material/LinearProgress";
import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { Check } from "lucide-react";
import { useId, useState } from "react";
import { ExportProgressCode } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";
import { DialogCloseButton, DialogFrame } from "../../uikit/dialogs/DialogFrame.tsx";
import { DialogCancelButton } from "../../uikit/dialogs/dialogKit.tsx";
import { OrvSelect } from "../../uikit/inputs/OrvSelect.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { type ColorThemeName, getThemeSettings } from "../../uikit/theme/getThemeSettings.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { followPicture } from "./followExport.ts";
import { ViewNotePage } from "./ViewNotePage.tsx";

const DESKTOP_WIDTH_PX = 600;
const WIDTHS = [
  { id: "select.width.pc", pixels: DESKTOP_WIDTH_PX },
  { id: "select.width.mobilePlus", pixels: 450 },
  { id: "select.width.mobile", pixels: 375 },
] as const;
const COLOR_THEMES = ["lightWhite", "yellow", "green", "black"] as const;

const Panels = styled("div")(({ theme }) => ({
  display: "grid",
  gridTemplate: "auto minmax(0, 1fr) / minmax(0, 1fr) 180px",
  gap: "16px 24px",
  height: "min(640px, 100vh - 96px)",
  "& > h2": { gridColumn: "1 / -1", margin: 0, fontSize: 18 },
  "& > .preview": {
    justifySelf: "center",
    boxSizing: "content-box",
    maxWidth: "100%",
    overflow: "hidden",
    border: `1px solid ${theme.borderColor.exportPhoto}`,
  },
  "& > .phone": { borderWidth: "6px 6px 0", borderRadius: "40px 40px 0 0" },
  "& > .settings": { display: "flex", flexDirection: "column", gap: 8, fontSize: 14 },
  "& .swatches": { display: "flex", gap: 12, marginBottom: "auto" },
}));

const Swatch = styled(ButtonBase)(({ theme }) => ({
  width: 32,
  height: 32,
  border: `1px solid ${theme.borderColor.orvInput}`,
  borderRadius: 4,
  "&.Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: 2 },
}));

interface ExportImageDialogProps {
  open: boolean;
  note: DocEntity;
  onClose: () => void;
}

/** Lets the person choose the width and colours of a note's picture, with a preview. It stays while the export runs. */
export function ExportImageDialog({ open, note, onClose }: ExportImageDialogProps) {
  const text = useText();
  const store = useAppStore();
  const id = useId();
  const [width, setWidth] = useState<number>(DESKTOP_WIDTH_PX);
  const [theme, setTheme] = useState<ColorThemeName>("lightWhite");
  /** Of the export that is under way. */
  const [percent, setPercent] = useState<number>();
  const isBusy = percent !== undefined;
  // Before that nobody knows how long it takes.
  const hasLoaded = isBusy && percent > ExportProgressCode.NoteLoaded;
  const { category, kbGuid, docGuid } = note;
  const close = isBusy ? undefined : onClose;

  const startExport = () => {
    setPercent(0);
    const start = (progressCallback: string) => {
      const options = { progressCallback, width, theme, systemTheme: store.display.theme };
      window.orvApp.windowManager.exportPhoto(category, kbGuid, docGuid, extractNoteTitle(note), options);
    };
    const saving = followPicture("onExportPhotoDialogProgress", note, start, setPercent);
    toastOnError(saving.finally(() => setPercent(undefined)).then(onClose), "export.fail");
  };

  return (
    <DialogFrame open={open} width={870} aria-labelledby={`${id}title`} onClose={close}>
      <DialogCloseButton onClick={close} />
      <Panels>
        <h2 id={`${id}title`}>{text("dialog.export.png.title")}</h2>
        <div className={width === DESKTOP_WIDTH_PX ? "preview" : "preview phone"} style={{ width }}>
          <ViewNotePage kbGuid={kbGuid} docGuid={docGuid} exportType="photo" colorTheme={theme} />
        </div>
        <div className="settings">
          <span id={`${id}width`}>{text("dialog.export.png.width")}</span>
          <OrvSelect
            labelId={`${id}width`}
            value={width}
            sx={{ marginBottom: 2 }}
            selectList={WIDTHS}
            renderMenuItem={({ id: textId, pixels }) => (
              <MenuItem key={pixels} value={pixels}>
                {text(textId)}
              </MenuItem>
            )}
            onChange={(event) => setWidth(Number(event.target.value))}
          />
          <span id={`${id}theme`}>{text("dialog.export.png.theme")}</span>
          <div className="swatches" role="group" aria-labelledby={`${id}theme`}>
            {COLOR_THEMES.map((name) => (
              <Swatch
                key={name}
                aria-label={text(`dialog.export.png.theme.${name}`)}
                aria-pressed={name === theme}
                style={{ background: getThemeSettings(name, false).backgroundColor.exportPhotoContainer }}
                onClick={() => setTheme(name)}
              >
                {name === theme && <Check size={18} color={name === "black" ? "#ffffff" : "#333333"} />}
              </Swatch>
            ))}
          </div>
          {isBusy && (
            <>
              <LinearProgress
                aria-label={text("dialog.export.png.title")}
                variant={hasLoaded ? "determinate" : "indeterminate"}
                value={percent}
              />
              <DialogCancelButton
                id="dialog.cancel"
                onClick={() => window.orvApp.windowManager.cancelExport(docGuid)}
              />
            </>
          )}
          <NormalButton fullWidth loading={isBusy} onClick={startExport}>
            {text("button.export.photo")}
          </NormalButton>
        </div>
      </Panels>
    </DialogFrame>
  );
}
