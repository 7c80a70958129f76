import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useEffect, useImperativeHandle, useLayoutEffect, useMemo, useState } from "react";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { getNoteIcon } from "../../uikit/icons/getNoteIcon.tsx";
import { useImagesViewer } from "../../uikit/imageViewer/useImagesViewer.ts";
import type { NoteViewProps } from "../NoteViewProps.ts";
import { CollabView } from "./CollabView.ts";
import { connectCollabView } from "./connectCollabView.ts";
import { createCollabHandle } from "./createCollabHandle.ts";
import { createCollabOptions } from "./createCollabOptions.ts";
import { DesktopEditor } from "./DesktopEditor.tsx";
import { MentionPopovers } from "./mentions/MentionPopovers.tsx";

const COLUMN_WIDTH = "min(var(--editor-width, 1024px), 100%)";

const Scroller = styled("div")(({ theme }) => {
  const { rightSidebarWidth, rightSidebarRight, commentMiniWidth } = theme.editor;
  return {
    "--gutter": "48px",
    position: "absolute",
    inset: 0,
    // Whatever the editor does inside lays out nothing around it.
    contain: "strict",
    overflow: "hidden scroll",
    scrollbarWidth: "thin",
    scrollbarColor: "transparent transparent",
    "&:hover": { scrollbarColor: `${theme.backgroundColor.scrollbarThumb} transparent` },
    "& > .editor-area": {
      position: "relative",
      display: "flex",
      minHeight: "100%",
      marginRight: theme.isMobile ? 0 : rightSidebarWidth + rightSidebarRight + commentMiniWidth,
    },
    "&.beside-extra > .editor-area": { marginRight: commentMiniWidth },
    // The tools lie over the side pane. A note that is only read there needs no room for the buttons of its blocks.
    "&.in-extra": { "--gutter": "32px" },
    "&.in-extra > .editor-area": { marginRight: rightSidebarWidth + rightSidebarRight },
    "& .note-kind-icon": {
      position: "absolute",
      top: 18,
      left: `calc((100% - ${COLUMN_WIDTH}) / 2 + var(--gutter) + 2px)`,
      zIndex: 1,
      display: "flex",
      color: theme.color.noteTitleIcon,
      pointerEvents: "none",
    },
    "& .desktop-editor": { display: "flex", flex: 1, minWidth: 0 },
    "& .desktop-editor > .editor-main": { minWidth: 0, margin: 0, backgroundColor: "transparent" },
    "& .desktop-editor > .editor-main > .root-container-extend": { maxWidth: COLUMN_WIDTH },
    "& .desktop-editor > .editor-main > * > .root-container": { padding: "40px 8px 96px var(--gutter)" },
  };
});

/** The view of a collaborative note: the block editor, connected to the knowledge base's editing service. */
export const CollabNoteEditor = observer(function CollabNoteEditor(props: NoteViewProps) {
  const { note, isExtra, noteExtraType, noteViewerRef } = props;
  const store = useAppStore();
  const [view] = useState(() => new CollabView(store, props));
  useLayoutEffect(() => view.setProps(props));
  useEffect(() => connectCollabView(view), [view]);
  useImperativeHandle(noteViewerRef, () => createCollabHandle(view), [view]);

  // As they were when the note opened: an account that a sync renews must not end the editor under somebody's hands.
  const [author] = useState(() => {
    const { account, userApi } = store.requireUser();
    const displayName = account.displayName || account.userId;
    return { userId: account.userGuid, displayName, avatarUrl: userApi.getUserAvatar(account.userGuid) };
  });
  const imagesViewer = useImagesViewer();
  const kbServer = store.kbs?.getKb(note.kbGuid)?.kbServer;
  const options = useMemo(
    () => (kbServer ? createCollabOptions(view, kbServer, imagesViewer) : undefined),
    [view, kbServer, imagesViewer],
  );

  const place = isExtra ? "in-extra" : noteExtraType !== "none" && "beside-extra";
  return (
    <Scroller className={classNames(props.className, "note-scroller", place)}>
      {options && (
        <div className="editor-area">
          <span className="note-kind-icon">{getNoteIcon(note, "outline")}</span>
          <DesktopEditor
            {...author}
            appId={note.kbGuid}
            docId={note.docGuid}
            accessToken=""
            permission={isExtra ? "r" : "w"}
            options={options}
            onCreate={view.hold}
            onDestroy={view.release}
            containerClassName={classNames(store.display.hideShiftEnterSymbol && "hide-shift-enter-icon")}
          />
          <MentionPopovers mentions={view.mentions} />
        </div>
      )}
    </Scroller>
  );
});
