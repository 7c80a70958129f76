import { styled } from "@mui/material/styles";
import { useState } from "react";
import type { DocEntity, KbEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { curLang } from "../../texts/language.ts";
import { getOrvDocumentLang } from "../../store/notes/legacyNotes.ts";
import { extractNoteTitle, NoteType } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { OrvIFrame, type OrvIFrameProps } from "../../uikit/controls/OrvIFrame.tsx";

const READER_TYPES: Partial<Record<NoteType, string>> = {
  [NoteType.NormalMarkdown]: "markdown",
  [NoteType.MathJax]: "mathjax",
  [NoteType.Outline]: "outline",
};

/** Notes made from these files show their sheets and slides in frames. */
const FRAMED_FILE = /^\.(xlsx?|ppt[mx]?|ppsx)$/i;

/** Unseen until its page has taken the theme, or it is white for a moment in the dark. */
const Frame = styled(OrvIFrame)({
  display: "block",
  flex: "1 0 auto",
  width: "100%",
  border: 0,
  "&:not(.ready)": { opacity: 0 },
});

interface NormalNoteIFrameProps extends Pick<OrvIFrameProps, "className" | "frameKey" | "onMessage" | "ref"> {
  kb: KbEntity;
  note: DocEntity;
  noteType: NoteType;
  /** A double click starts editing. */
  canEdit: boolean;
}

function buildAddress(store: AppStore, { kb, note, noteType, canEdit }: NormalNoteIFrameProps): string {
  const { account } = store.requireUser();
  const flag = (isSet: unknown) => (isSet ? "1" : "");
  const query = Object.entries({
    lang: getOrvDocumentLang(curLang()),
    readerType: READER_TYPES[noteType] ?? "common",
    isPersonalKb: flag(store.checkPersonalKb(kb)),
    canEdit: flag(canEdit),
    userGuid: account.kbGuid,
    alias: account.displayName,
    pSpacing: store.display.editorStyle.paragraphSpacing,
    darkBgColor: "transparent",
    darkTextColor: "#f0f0f0",
    isFromOrvClipper: flag(note.url),
    xssNoFrame: flag(!FRAMED_FILE.test(note.fileType ?? "")),
    themeMode: store.display.theme,
    resourcesPath: window.orvApp.getResourcesPath(),
  }).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `${window.orvApp.appPath}/ks/note/view/${note.kbGuid}/${note.docGuid}/index.html?${query.join("&")}`;
}

/**
 * The page of a legacy note, which makes the frame as tall as its content. The address is built once; later settings
 * reach the page as messages, which page/protocol.ts lists.
 */
export function NormalNoteIFrame(props: NormalNoteIFrameProps) {
  const { note, className, frameKey, onMessage, ref } = props;
  const store = useAppStore();
  const [src] = useState(() => buildAddress(store, props));
  const [ready, setReady] = useState(false);
  return (
    <Frame
      {...{ src, frameKey, ref }}
      onMessage={(message) => {
        if (message.type === "OrvDocumentInitialized") setReady(true);
        onMessage?.(message);
      }}
      title={extractNoteTitle(note)}
      className={classNames("orv-editor-iframe", ready && "ready", className)}
    />
  );
}
