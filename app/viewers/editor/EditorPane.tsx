import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useImperativeHandle, useLayoutEffect } from "react";
import type { EditorOptions } from "../../../brindle/index.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { classNames } from "../../uikit/classNames.ts";
import { getNoteIcon } from "../../viewkit/getNoteIcon.tsx";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import type { CollabView } from "./CollabView.ts";
import { connectCollabView } from "./connectCollabView.ts";
import { createCollabHandle } from "./createCollabHandle.ts";
import { DesktopEditor } from "./DesktopEditor.tsx";
import { useEditorAuthor } from "./useEditorAuthor.ts";

const COLUMN_WIDTH = "min(var(--editor-width, 1024px), 100%)";
const NARROW_COMMENTS_WIDTH = 210;

const Scroller = styled("div")(({ theme }) => {
  const { rightSidebarWidth, rightSidebarRight, commentMiniWidth } = theme.editor;
  return {
    "--gutter": theme.isMobile ? "24px" : "48px",
    position: "absolute",
    inset: 0,
    // Whatever the editor does inside lays out nothing around it.
    contain: "strict",
    // In a layer of its own, a key redraws the note and not the window. Text is smoothed best on an opaque one.
    willChange: "transform",
    backgroundColor: theme.backgroundColor.rightPane,
    overflow: "hidden auto",
    scrollbarGutter: "stable",
    scrollbarWidth: "thin",
    scrollbarColor: "transparent transparent",
    "&:hover": { scrollbarColor: `${theme.backgroundColor.scrollbarThumb} transparent` },
    "& > .editor-area": {
      position: "relative",
      display: "flex",
      minHeight: "100%",
      marginRight: theme.isMobile ? 0 : rightSidebarWidth + rightSidebarRight + commentMiniWidth,
    },
    "& > .note-links": { marginRight: theme.isMobile ? 0 : rightSidebarWidth + rightSidebarRight + commentMiniWidth },
    "&.beside-extra > :is(.editor-area, .note-links)": { marginRight: commentMiniWidth },
    // The tools lie over the side pane. A note that is only read there needs no room for the buttons of its blocks.
    "&.in-extra": { "--gutter": "32px", containerType: "inline-size" },
    // Where it is narrow, the long words of a heading would fall apart.
    "&.in-extra .editor-main": {
      "--editor-font-size-h1": "min(28px, 7.5cqi)",
      "--editor-font-size-h2": "min(26px, 7cqi)",
      "--editor-font-size-h3": "min(24px, 6.5cqi)",
      "--editor-font-size-h4": "min(22px, 6.2cqi)",
      "--editor-font-size-h5": "min(20px, 6cqi)",
      "--editor-font-size-h6": "min(18px, 5.8cqi)",
      "& h1.title-block": { fontSize: "var(--editor-font-size-h1)" },
    },
    "&.in-extra > .editor-area": { marginRight: rightSidebarWidth + rightSidebarRight },
    // The comments use the margin that is kept free for them.
    "& .editor-main > .comment-root": { marginRight: theme.isMobile ? 0 : -commentMiniWidth },
    "& .editor-main > .comment-root:not(.comment-mini)": {
      marginLeft: 24,
      paddingRight: 4,
      backgroundColor: "transparent",
      // In a narrow pane the panel makes room for the text, and where there is none to make it lies over it.
      "@container (width < 720px)": {
        width: NARROW_COMMENTS_WIDTH,
        marginLeft: 20,
        // The width goes to the words: the line between the avatars gives way, and the picture's button has its own row.
        "& .comment-item::before": { display: "none" },
        "& .comment-editor .root-container": { padding: "4px 8px 0" },
        "& .comment-item-editing > .comment-editor": { margin: "6px 8px 0" },
        "& .comment-item-editing > .comment-editor .root-container": { padding: "7px 4px 28px" },
      },
      "@container (width < 480px)": {
        "--width": `min(${NARROW_COMMENTS_WIDTH}px, 100cqi - ${rightSidebarWidth + rightSidebarRight}px)`,
        width: "var(--width)",
        marginLeft: `calc(${commentMiniWidth}px - var(--width))`,
        backgroundColor: theme.backgroundColor.rightPane,
      },
    },
    "&.in-extra .editor-main > .comment-root": { marginRight: 0 },
    "& .note-kind-icon": {
      position: "absolute",
      top: 18,
      left: `calc((100% - ${COLUMN_WIDTH}) / 2 + var(--gutter) + 2px)`,
      zIndex: 1,
      display: "flex",
      color: theme.color.noteTitleIcon,
      pointerEvents: "none",
    },
    // Open comments push the column out of the middle. Only then is a key made to pay for measuring pane and column.
    "&.shows-comments": {
      containerType: "inline-size",
      "& .desktop-editor > .editor-main > .root-container-extend": { anchorName: "--note-column" },
      "& .note-kind-icon": {
        "@supports (left: anchor(left))": { left: "calc(anchor(--note-column left, 0px) + var(--gutter) + 2px)" },
      },
    },
    "& .desktop-editor": { display: "flex", flex: 1, minWidth: 0 },
    "& .desktop-editor > .editor-main": { minWidth: 0, margin: 0, backgroundColor: "transparent" },
    "& .desktop-editor > .editor-main > .root-container-extend": { maxWidth: COLUMN_WIDTH },
    "& .desktop-editor > .editor-main > * > .root-container": {
      padding: `40px ${theme.isMobile ? 16 : 8}px 96px var(--gutter)`,
    },
    // The last line, too, can be scrolled to the middle.
    "& .desktop-editor > .editor-main > * > .editor-typewriter-mode": { paddingBottom: "50vh" },
    // The first card lines up with the text.
    "& .editor-templates": { left: `calc((100% - ${COLUMN_WIDTH}) / 2 + var(--gutter) - 20px)` },
  };
});

interface EditorPaneProps {
  view: CollabView;
  viewProps: NoteViewProps;
  /** There is no editor without them. */
  options: EditorOptions | undefined;
  /** What follows the note's text. */
  children?: ReactNode;
}

/** The scrolling pane of a note that is shown in the block editor. It ties the view to the store and the tools. */
export const EditorPane = observer(function EditorPane({ view, viewProps, options, children }: EditorPaneProps) {
  const { note, isExtra, noteExtraType, noteViewerRef, className } = viewProps;
  useLayoutEffect(() => view.setProps(viewProps));
  useEffect(() => connectCollabView(view), [view]);
  useImperativeHandle(noteViewerRef, () => createCollabHandle(view), [view]);
  const author = useEditorAuthor();

  const place = isExtra ? "in-extra" : noteExtraType !== "none" && "beside-extra";
  const showsComments = view.store.noteViews.getNoteViewState(note.docGuid)?.showComment;
  return (
    <Scroller className={classNames(className, "note-scroller", place, showsComments && "shows-comments")}>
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
            label={extractNoteTitle(note)}
            onCreate={view.hold}
            onDestroy={view.release}
            containerClassName={classNames(view.store.display.hideShiftEnterSymbol && "hide-shift-enter-icon")}
          />
        </div>
      )}
      {children}
    </Scroller>
  );
});
