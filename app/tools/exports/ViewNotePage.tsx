import GlobalStyles from "@mui/material/GlobalStyles";
import { styled } from "@mui/material/styles";
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { isLiteNote, Logger } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { NoteContext, useCurrentNote } from "../../viewkit/NoteContext.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { PureCollabNoteView } from "../../viewers/pure/PureCollabNoteView.tsx";
import { PureLiteNoteView } from "../../viewers/pure/PureLiteNoteView.tsx";
import { PureNormalNoteView } from "../../viewers/pure/PureNormalNoteView.tsx";
import type { PureViewProps } from "../../viewers/pure/PureView.tsx";
import { useText } from "../../texts/useText.ts";
import { extractNoteTitle, isCoEditNote } from "../../store/notes/noteKinds.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { ErrorPanel } from "../../uikit/feedback/ErrorPanel.tsx";
import { type ColorThemeSettings, getThemeSettings } from "../../uikit/theme/getThemeSettings.ts";
import { overwriteEditorConfig } from "../../uikit/theme/overwriteEditorConfig.ts";
import { readCollabDoc } from "./noteContent.ts";
import { PAPER } from "./paper.ts";
import { reportWhenComplete } from "./reportWhenComplete.ts";

const Page = styled("div")({
  boxSizing: "border-box",
  height: "100%",
  overflow: "hidden auto",
  "&.view-export-photo": { padding: "40px 10px" },
  "&.view-export-photo > .note": { padding: "32px 16px", borderRadius: 8 },
  "&.view-export-photo .editor-main .root-container": { padding: 0 },
  // The window that is photographed is low, and nobody needs a film's buttons there.
  "&.view-export-photo .editor-embed > .upright": { maxHeight: "none" },
  "&.in-window": { scrollbarWidth: "none" },
  // Measured as wide as it is printed.
  "&.for-paper": { width: PAPER.widthPx },
  "& :is(.office-handle-button, .mindmap-toolbar)": { display: "none" },
  // In the editor a wide diagram scrolls.
  "& [data-code] :is(svg, img)": { minWidth: 0 },
  "& > footer": { marginTop: 32, fontSize: 16, lineHeight: "40px", textAlign: "center" },
});

/** On paper nothing scrolls: the note runs on from page to page. */
const PRINT_STYLES = {
  "@media print": {
    "html, body, #root, #root .view-note-only": { height: "auto", overflow: "visible" },
    // A formula that is taller than a page begins at the top of one. With a gap before it, it would leave that one empty.
    ".view-note-only .editor-mathjax-svg": { paddingTop: 0 },
  },
};

/** The note, with its content on this device: a view could not tell us that it has none. */
async function findNote(kbGuid: string, docGuid: string): Promise<DocEntity> {
  const { docApi } = getNoteKbServices(getAppStore(), { kbGuid });
  const note = await docApi.getDoc(docGuid);
  await (isCoEditNote(note.type) ? readCollabDoc(note) : docApi.getHtml(docGuid));
  return note;
}

function ViewOfKind(props: PureViewProps) {
  const { type } = useCurrentNote();
  if (isCoEditNote(type)) return <PureCollabNoteView {...props} />;
  return isLiteNote(type) ? <PureLiteNoteView {...props} /> : <PureNormalNoteView {...props} />;
}

interface ViewNotePageProps {
  kbGuid: string;
  docGuid: string;
  exportType: string;
  colorTheme: string;
  /** The page of an export window, which the main process waits for. Otherwise it is a preview. */
  isWindow?: boolean;
}

/** One note, read-only, as it looks in a PDF or a picture. */
export function ViewNotePage({ kbGuid, docGuid, exportType, colorTheme, isWindow = false }: ViewNotePageProps) {
  const text = useText();
  const page = useRef<HTMLDivElement>(null);
  const [found, setFound] = useState<{ note?: DocEntity; error?: unknown }>({});
  const isPhoto = exportType === "photo";

  const onError = useCallback(
    (error: unknown) => {
      Logger.error("failed to show a note for export", { err: error });
      setFound({ error });
      // The main process takes this for the export's failure.
      if (isWindow) window.orvApp.windowManager.closeWindow();
    },
    [isWindow],
  );
  useEffect(
    () => void findNote(kbGuid, docGuid).then((note) => setFound({ note }), onError),
    [kbGuid, docGuid, onError],
  );

  const colors = useMemo(() => {
    const settings = getThemeSettings(colorTheme, true);
    return settings.name === "default" ? undefined : (settings as ColorThemeSettings);
  }, [colorTheme]);
  useEffect(() => {
    overwriteEditorConfig(colors?.editor ?? {}, "view-note-only-style", ".view-note-only div.editor-main");
  }, [colors]);

  // A PDF takes it along, and its readers show it in place of the file's name.
  useEffect(() => {
    if (isWindow && found.note) document.title = extractNoteTitle(found.note) || text("common.untitled");
  }, [isWindow, found.note, text]);

  const onLoad = useCallback(() => {
    if (isWindow && page.current) reportWhenComplete(page.current, !isPhoto).catch(onError);
  }, [isWindow, isPhoto, onError]);

  if (found.error) return <ErrorPanel message={text("export.fail")} error={found.error} />;
  if (!found.note) return null;
  // The colours that a theme does not set must suit its ground, whatever the interface has.
  const themeMode = colors && (colors.name === "black" ? "dark" : "light");
  return (
    <Page
      ref={page}
      className={classNames(
        "view-note-only",
        isPhoto && "view-export-photo",
        isWindow && "in-window",
        isWindow && !isPhoto && "for-paper",
      )}
      style={{ backgroundColor: colors?.backgroundColor.exportPhotoContainer }}
    >
      {isWindow && <GlobalStyles styles={PRINT_STYLES} />}
      <div
        className="note"
        style={{ backgroundColor: colors?.backgroundColor.exportPhotoComponent, colorScheme: themeMode }}
      >
        <NoteContext value={found.note}>
          <ViewOfKind key={themeMode} themeMode={themeMode} standardScrollBar onLoad={onLoad} onError={onError} />
        </NoteContext>
      </div>
      {isPhoto && <footer style={{ color: colors?.color.exportPowerBy }}>{text("export.powerBy")}</footer>}
    </Page>
  );
}
