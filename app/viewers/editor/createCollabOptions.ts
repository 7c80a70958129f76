import { flushSync } from "react-dom";
import { commandKeyOf } from "../../../base/index.ts";
import type { EditorCallbacks, EditorOptions } from "../../../brindle/index.ts";
import { CdnUrlConfig } from "../../editorext/CdnUrlConfig.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { formatText } from "../../texts/intl.ts";
import type { ImagesViewerControl } from "../../uikit/imageViewer/useImagesViewer.ts";
import type { CollabView } from "./CollabView.ts";
import { formatNoteCommandStatus } from "./formatNoteCommandStatus.ts";
import { getServerUrl } from "./getServerUrl.ts";
import { createLinkCallbacks } from "./linkCallbacks.ts";
import type { NoteTemplates } from "./NoteTemplates.ts";
import { showPictures } from "./showPictures.ts";

const FIND_DIALOG_TOP = 60;
const FIND_DIALOG_RIGHT = 72;

/** The page's read and edit switch doesn't listen inside editable areas, so the key is passed on to the body. */
function passOnEditKey(event: KeyboardEvent): boolean {
  if (commandKeyOf(event) !== "e" || !window.Brindle.keyboardTypes.hasCtrlOrCmdOnly(event)) return false;
  event.preventDefault();
  event.stopPropagation();
  document.body.dispatchEvent(new KeyboardEvent(event.type, event));
  return true;
}

/** The find dialog stands at the top of the note's pane, left of the tools. */
function placeFindDialog(target: HTMLElement, dialog: HTMLElement): DOMRect {
  const { top, right } = (target.closest(".note-root-container") ?? target).getBoundingClientRect();
  return new DOMRect(right - dialog.offsetWidth - FIND_DIALOG_RIGHT, Math.max(top, FIND_DIALOG_TOP), 0, 0);
}

function createCallbacks(view: CollabView): EditorCallbacks {
  const { store } = view;
  const { note, isExtra } = view.props;
  const { docGuid } = note;
  return {
    ...view.mentions.callbacks,
    ...createLinkCallbacks(store, note.kbGuid),
    onReauth: () => view.renewToken(),
    // Comments from a note's web page once came without a portrait.
    onBuildUserAvatarUrl: (_editor, userId) => store.requireUser().userApi.getUserAvatar(userId),
    onError: (_editor, error) => view.handleError(error),
    onLoad: (editor) => view.handleLoad(editor),
    onTitleChanged: (_editor, _docGuid, title) => view.handleTitle(title),
    onStatusChanged: (editor, dirty) => view.handleStatus(editor, dirty),
    onLocalDataUpdated(_editor, stored) {
      view.reportText();
      view.indexReferences(stored);
    },
    onKeyDown: (_editor, event) => passOnEditKey(event),
    // The pane gives the panel another width, and the editor places the comments right after this.
    onUpdateLayout: (_editor, { comments }) => flushSync(() => view.setViewState({ showComment: comments })),
    onReadonlyChange: (editor) =>
      view.setViewState({ operationMode: editor.isReadOnly() ? "readonly" : "readOrWrite" }),
    onCommandStatusChanged(editor, status) {
      if (!isExtra) store.noteViews.setCommandStatus(docGuid, formatNoteCommandStatus(editor, status));
    },
    onUpdateToc(_editor, toc) {
      if (!isExtra) store.noteViews.setNoteToc(docGuid, toc);
    },
  };
}

/** Made once for a view: another record would mean another editor. */
export function createCollabOptions(
  view: CollabView,
  kbServer: string,
  viewer: ImagesViewerControl,
  templates?: NoteTemplates,
): EditorOptions {
  return {
    titleInEditor: true,
    lineNumber: false,
    titlePlaceholder: formatText("editor.titlePlaceholder"),
    readonlyTitlePlaceholder: formatText("editor.readonlyTitlePlaceholder"),
    contentPlaceholder: formatText("editor.contentPlaceholder"),
    serverUrl: getServerUrl({ kbServer }),
    // A record can arrive before its document. An empty one made here would win over all that its author has written.
    disableAutoCreateDoc: true,
    disableMarker: true,
    disableVideo: true,
    acceptAllOfficeFiles: true,
    officeConverter: { convertList: true },
    cdn: CdnUrlConfig,
    findDialog: { getReferenceClientRect: placeFindDialog },
    commentsOptions: {
      // A comment is an edit of the note, which the service takes from no reader.
      get disableForReadonly() {
        return !view.mayEdit;
      },
    },
    // Read when an editor is made, which may happen again later in the view's life.
    get themeMode() {
      return view.store.display.theme;
    },
    get readonly() {
      return !view.startsEditing;
    },
    get docTemplates() {
      return templates?.docTemplates;
    },
    callbacks: {
      ...createCallbacks(view),
      ...templates?.callbacks,
      onImageClicked: showPictures(viewer, () => extractNoteTitle(view.props.note)),
    },
  };
}
