import { styled } from "@mui/material/styles";
import { type CSSProperties, type KeyboardEvent, useEffect, useRef } from "react";
import { commandKeyOf } from "../../../base/index.ts";
import type { Editor, EditorCallbacks, EditorOptions } from "../../../brindle/index.ts";
import { getAvailablePreviewFiles } from "../../editorext/files/previewAddresses.ts";
import { downloadObjectToFile, saveImageToFile } from "../../uikit/imageViewer/download.ts";
import { closeDrawIoDialog, endInitDrawIo, showDrawIoDialog } from "../../editorext/drawio/drawIoRequest.ts";
import { curLangToI18n } from "../../texts/language.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { createFileCallbacks } from "./fileCallbacks.ts";
import { getImageMenuItems } from "./getImageMenuItems.ts";
import { hostTexts } from "./hostTexts.ts";
import { handleKnownEditorError } from "./knownEditorErrors.ts";
import { linkClickCallbacks, setWikiLinkTexts } from "./linkCallbacks.ts";

const Host = styled("div")({
  outline: "none",
  "&.hide-shift-enter-icon .editor-box-br img": { opacity: 0 },
  // Of a note, be it on paper, and not of its comments.
  "& .editor-with-title > .text-block:not(.title-block)": {
    textIndent: "calc(var(--editor-block-text-indent, 0) * var(--editor-font-size) / 2)",
  },
  // Boxes and carets in a line would each inherit the indent for a first line of their own, as would a heading's label.
  "& :where(.text-element) > *, & .text-block::before": { textIndent: 0 },
  // The block that a link led to. A picture or a table covers the background, so there is a frame, too.
  "& .editor-block.highlight > .block-content, & .editor-block.highlight .editor-mindmap-svg": {
    borderRadius: "var(--editor-border-radius)",
    outline: "2px solid var(--editor-block-entire-hover-embed-border-color)",
    backgroundColor: "var(--editor-block-entire-hover-text-bg-color)",
  },
  "& .editor-block.removing-highlight > .block-content, & .editor-block.removing-highlight .editor-mindmap-svg": {
    borderRadius: "var(--editor-border-radius)",
    outline: "2px solid transparent",
    transition: "outline-color 1s, background-color 1s",
  },
});

/** A change of any of these but the label, the style and the class ends the editor and makes a new one, so keep them stable. */
export interface DesktopEditorProps {
  /** The knowledge base's guid. */
  appId: string;
  /** The note's guid. */
  docId: string;
  /** When empty, the editor asks its `onReauth`. */
  accessToken: string;
  permission: "w" | "r";
  /** Compared by identity. They win over the application's defaults. */
  options: EditorOptions;
  onCreate?: (editor: Editor) => void;
  /** While the editor still lives. */
  onDestroy?: (editor: Editor) => void;
  /** What a screen reader calls the note. */
  label?: string;
  userId: string;
  displayName: string;
  userData?: unknown;
  avatarUrl?: string;
  editorStyle?: CSSProperties;
  containerClassName?: string;
}

function withHostCallbacks(callbacks: EditorCallbacks = {}): EditorCallbacks {
  return {
    onDownloadImage: (_editor, src) => downloadObjectToFile(src),
    onCreateDrawIoFrame: showDrawIoDialog,
    onCloseDrawIoFrame: closeDrawIoDialog,
    onEndInitDrawIo: endInitDrawIo,
    // On other pages a browser keeps the clipboard to itself.
    onExecutePaste: isSecureContext ? () => window.orvApp.windowManager.executeCommand("paste") : undefined,
    onSaveImage: (_editor, image, fileName) => void saveImageToFile(image.src, fileName),
    ...createFileCallbacks(),
    ...linkClickCallbacks,
    ...callbacks,
    onGetBlockCommand: (editor, block, detail, place, target, items) => [
      ...(callbacks.onGetBlockCommand?.(editor, block, detail, place, target, items) ?? []),
      ...getImageMenuItems(editor, block, place, target),
    ],
    onReadonlyChange(editor, readonly) {
      // Text that can be written in is reached by Tab itself.
      editor.editorElement.tabIndex = editor.isReadOnly() ? 0 : -1;
      callbacks.onReadonlyChange?.(editor, readonly);
    },
    onError(editor, error) {
      if (!handleKnownEditorError(error)) callbacks.onError?.(editor, error);
    },
  };
}

function withHostOptions(options: EditorOptions, host: HTMLElement, lang: string): EditorOptions {
  const { display } = getAppStore();
  return {
    lang,
    customLangText: hostTexts[lang],
    tableExtendBoundary: { enable: true, container: host.closest<HTMLElement>(".editor-main") ?? undefined, right: 64 },
    previewFiles: getAvailablePreviewFiles(),
    insertEmptyImageOnQuickInput: true,
    hideBlockIcon: !display.showBlockIcon,
    isMobile: window.orvApp.isMobile,
    quickInsertMenuTrigger: display.quickInsertMenuTrigger,
    ...options,
    callbacks: withHostCallbacks(options.callbacks),
  };
}

/** The one component that makes block editors. It owns its editor from `onCreate` to `onDestroy`. */
export function DesktopEditor(props: DesktopEditorProps) {
  const { appId, docId, accessToken, permission, options, onCreate, onDestroy } = props;
  const { userId, displayName, userData, avatarUrl } = props;
  const host = useRef<HTMLDivElement>(null);
  const held = useRef<Editor>(undefined);
  const lang = curLangToI18n();

  useEffect(() => {
    const element = host.current;
    if (!element) return undefined;
    // A dialog that closes gives the focus back, which isn't to scroll away from the links below the text.
    element.focus = (options) => HTMLElement.prototype.focus.call(element, { preventScroll: true, ...options });
    setWikiLinkTexts();
    const auth = { appId, docId, userId, displayName, avatarUrl, token: accessToken, permission, userData };
    const allOptions = withHostOptions({ offlineOwner: userId, ...options }, element, lang);
    const editor = window.Brindle.createEditor(element, allOptions, auth);
    held.current = editor;
    onCreate?.(editor);
    return () => {
      // Safari doesn't tell that a word has ended when the focus went elsewhere.
      editor.finishDroppedComposition();
      onDestroy?.(editor);
      editor.destroy();
      held.current = undefined;
    };
  }, [
    appId,
    docId,
    accessToken,
    permission,
    options,
    onCreate,
    onDestroy,
    userId,
    displayName,
    userData,
    avatarUrl,
    lang,
  ]);

  // A note that is only read has no focus of its own: its keys arrive at the host.
  const handleReadingKey = (event: KeyboardEvent) => {
    const editor = held.current;
    if (!editor?.loaded || !editor.isReadOnly()) return;
    if (event.target instanceof Element && editor.isInComment(event.target)) return;
    const key = commandKeyOf(event);
    if ((key !== "a" && key !== "f") || !window.Brindle.keyboardTypes.hasCtrlOrCmdOnly(event.nativeEvent)) return;
    event.preventDefault();
    event.stopPropagation();
    if (key === "f") editor.showFindDialog();
    else editor.executeTextCommand("selectAll");
  };

  return (
    <Host
      ref={host}
      className={classNames(props.containerClassName, "desktop-editor")}
      style={props.editorStyle}
      role="document"
      aria-label={props.label}
      tabIndex={0}
      onKeyDown={handleReadingKey}
    />
  );
}
