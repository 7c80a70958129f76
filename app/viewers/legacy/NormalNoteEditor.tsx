import { styled, useTheme } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { type FormEvent, type KeyboardEvent, useImperativeHandle, useLayoutEffect, useState } from "react";
import { EditorFindDialog } from "../../editorext/EditorFindDialog.tsx";
import { extractNoteTitle, NoteType } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { isComposingKey } from "../../uikit/controls/isComposingKey.ts";
import { getNoteIcon } from "../../viewkit/getNoteIcon.tsx";
import { useImagesViewer } from "../../uikit/imageViewer/useImagesViewer.ts";
import { useHotkey } from "../../uikit/window/useHotkey.ts";
import { useStoredBody } from "../body/useStoredBody.ts";
import type { NoteViewProps } from "../../viewkit/NoteViewProps.ts";
import type { OrvIFrameHandle } from "../../uikit/controls/OrvIFrame.tsx";
import { createLegacyHandle } from "./createLegacyHandle.ts";
import { createPageHandlers } from "./createPageHandlers.ts";
import { LegacyView } from "./LegacyView.ts";
import { NormalNoteIFrame } from "./NormalNoteIFrame.tsx";
import { dispatch } from "./page/protocol.ts";
import { PageContextMenu } from "./PageContextMenu.tsx";
import { TitleField } from "./TitleField.tsx";
import { UpgradeButton } from "./UpgradeButton.tsx";

const Root = styled("div")(({ theme }) => {
  const { rightSidebarWidth, rightSidebarRight, commentMiniWidth } = theme.editor;
  const toolsWidth = theme.isMobile ? 0 : rightSidebarWidth + rightSidebarRight;
  return {
    position: "absolute",
    inset: 0,
    "& > .note-scroller": {
      height: "100%",
      paddingRight: toolsWidth && toolsWidth + commentMiniWidth,
      overflow: "hidden scroll",
      scrollbarWidth: "thin",
      scrollbarColor: "transparent transparent",
      "&:hover": { scrollbarColor: `${theme.backgroundColor.scrollbarThumb} transparent` },
    },
    "&.beside-extra > .note-scroller": { paddingRight: 0 },
    "&:not(.beside-extra) > [role=search]": { right: toolsWidth + 16 },
    "& .note-column": {
      position: "relative",
      display: "flex",
      flexDirection: "column",
      boxSizing: "border-box",
      maxWidth: "var(--editor-width, 1024px)",
      minHeight: "100%",
      margin: "0 auto",
      padding: `48px 0 0 ${theme.isMobile ? 0 : 32}px`,
    },
    "& .note-kind-icon": {
      position: "absolute",
      top: 18,
      marginLeft: 18,
      display: "flex",
      color: theme.color.noteTitleIcon,
    },
  };
});

function handleTitleInput(
  view: LegacyView,
  { currentTarget: field, nativeEvent }: FormEvent<HTMLTextAreaElement>,
): void {
  if (nativeEvent instanceof InputEvent && nativeEvent.isComposing) return;
  if (/[\r\n]/.test(field.value)) field.value = field.value.replace(/[\r\n]/g, "");
  view.writeTitle();
}

/** Enter, and an arrow at the title's end, lead on into the page. */
function handleTitleKey(view: LegacyView, event: KeyboardEvent<HTMLTextAreaElement>): void {
  if (view.isReadOnly || isComposingKey(event)) return;
  const { key, shiftKey, currentTarget: field } = event;
  const isAtEnd = field.selectionStart === field.value.length && !shiftKey;
  if (key !== "Enter" && !(isAtEnd && (key === "ArrowDown" || key === "ArrowRight"))) return;
  event.preventDefault();
  view.enterPage();
}

/** The view of a note that is neither collaborative nor lite: a title above the note's own page, which edits itself. */
export const NormalNoteEditor = observer(function NormalNoteEditor(props: NoteViewProps) {
  const { note, isExtra = false, noteExtraType } = props;
  const store = useAppStore();
  const isDark = useTheme().palette.mode === "dark";
  const imagesViewer = useImagesViewer();
  const [view] = useState(() => new LegacyView(store, props));
  const [handlers] = useState(() => createPageHandlers(view, imagesViewer));
  const [refs] = useState(() => ({
    frame: (frame: OrvIFrameHandle | null) => void (view.frame = frame),
    title: (field: HTMLTextAreaElement | null) => void (view.titleField = field),
  }));
  useLayoutEffect(() => view.update(props, isDark));
  // A layout effect ends before the frame is taken out of the page.
  useLayoutEffect(() => view.connect(), [view]);
  useImperativeHandle(props.noteViewerRef, () => createLegacyHandle(view), [view]);
  useStoredBody(props, () => view.load());
  const isActive = !isExtra && store.tabs.isActiveNote(note.docGuid);
  useHotkey("mod+a", () => view.send("selectAll", {}), {
    enabled: isActive,
    except: (target) => target !== document.body,
    preventDefault: true,
  });

  const kb = store.kbs?.getKb(note.kbGuid);
  const mayUpgrade = view.mayEdit && view.noteType !== NoteType.Outline && !note.protected;
  return (
    <Root className={classNames(props.className, noteExtraType !== "none" && "beside-extra")}>
      <div className="note-scroller">
        <div className="note-column">
          <span className="note-kind-icon">
            {mayUpgrade ? <UpgradeButton view={view} /> : getNoteIcon(note, "outline")}
          </span>
          <TitleField
            ref={refs.title}
            defaultValue={extractNoteTitle(note)}
            readOnly={view.isReadOnly}
            onInput={(event) => handleTitleInput(view, event)}
            onCompositionEnd={(event) => handleTitleInput(view, event)}
            onKeyDown={(event) => handleTitleKey(view, event)}
            onDoubleClick={() => view.askToEdit(false)}
          />
          {kb && view.pageNumber > 0 && (
            <NormalNoteIFrame
              key={view.pageNumber}
              ref={refs.frame}
              kb={kb}
              note={note}
              noteType={view.noteType}
              canEdit={view.mayEdit && store.display.doubleClickEditing}
              frameKey={`normal_note_${note.docGuid}${isExtra ? "_extra" : ""}`}
              onMessage={(message) => dispatch(handlers, message)}
            />
          )}
        </div>
      </div>
      {!isExtra && (
        <EditorFindDialog
          active={isActive}
          disabledReplace={view.isReadOnly}
          onFindInput={(keyword) => view.sendNow("find", { keyword })}
          onFind={(keyword) => view.sendNow("findNext", { keyword })}
          onReplace={(keyword, replaceContent) => view.sendNow("replace", { keyword, replaceContent })}
          onReplaceAll={(keyword, replaceContent) => view.sendNow("replaceAll", { keyword, replaceContent })}
          onClose={() => {
            view.sendNow("closeFind", {});
            if (isActive) view.focus();
          }}
        />
      )}
      <PageContextMenu view={view} />
    </Root>
  );
});
