import { extractFileExtWithoutDot } from "../../../base/index.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { parseOrvLink } from "../../store/notes/legacyNotes.ts";
import type { ImagesViewerControl } from "../../uikit/imageViewer/useImagesViewer.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { insertPictures, pickPictures, storePicturesBySrc } from "./legacyPictures.ts";
import type { LegacyView } from "./LegacyView.ts";
import type { FromPage, Handlers } from "./page/protocol.ts";

async function openLink(
  { store, props }: LegacyView,
  { href, metaKey, ctrlKey }: FromPage["NoteOpenUrl"],
): Promise<void> {
  if (/^(https?|ftp|mailto|tel):/i.test(href)) return void window.open(href, "_blank", "noopener");
  if (!/^orv(ella)?:/i.test(href)) return;
  const { kbGuid, docGuid } = props.note;
  const { docApi, attachmentApi } = getNoteKbServices(store, props.note);
  const { isDoc, isAttachment, guid } = parseOrvLink(href);
  if (isDoc) {
    const note = await docApi.getDoc(guid, "default");
    const isBeside = window.orvApp.platform.isMac ? metaKey : ctrlKey;
    if (isBeside) store.tabs.updateOpenTabExtra(docGuid, { type: "noteExtra", kbGuid, docGuid: guid });
    else store.tabs.openNote(note, { openInNewTab: true });
  } else if (isAttachment) {
    const { name } = await attachmentApi.getAttachment(docGuid, guid);
    const { data } = await attachmentApi.getAttachmentData(docGuid, guid);
    await window.orvApp.utils.shell.openFile(data, extractFileExtWithoutDot(name), name);
  }
}

/** As if the key had been pressed outside the frame. */
function passOnKey(init: KeyboardEventInit): void {
  document.body.dispatchEvent(new KeyboardEvent("keydown", { ...init, bubbles: true, cancelable: true }));
}

/** What the editor of a legacy note does with each message of its page. */
export function createPageHandlers(view: LegacyView, viewer: ImagesViewerControl): Handlers<FromPage> {
  const { noteViews } = view.store;
  const { note, isExtra } = view.props;
  return {
    // What comes next is answered with the mode, at once: a message could take back a switch that was made meanwhile.
    getReadOnlyStatus() {},
    OrvDocumentInitialized: () => view.handleInitialized(),
    NoteModified() {
      view.reportText();
      view.body.noteChange();
      view.autosave();
    },
    NoteStatusChanged: (status) => isExtra || noteViews.setCommandStatus(note.docGuid, status),
    NoteUpdateToc(children) {
      if (!isExtra)
        noteViews.setNoteToc(note.docGuid, [
          { blockId: "title", text: view.title, level: 0, type: "title", title: true, children },
        ]);
    },
    NoteUploadImages: (files) => logFailure(insertPictures(view, files), "NoteUploadImages"),
    NoteUploadImage: () => logFailure(pickPictures(view, false), "NoteUploadImage"),
    NoteUploadImagesBySrc: (pictures) => logFailure(storePicturesBySrc(view, pictures), "NoteUploadImagesBySrc"),
    NoteOpenUrl: (link) => logFailure(openLink(view, link), "NoteOpenUrl"),
    setTitleFocus: () => view.focusTitle(),
    Hotkeys: ({ event }) => passOnKey(event),
    DblclickEditor: () => view.askToEdit(true),
    DbClickImage: ({ images, index }) =>
      viewer.show({ images: images.map((src) => ({ src })), index, title: view.title }),
    ContextMenuEditor(menu) {
      const { left = 0, top = 0 } = view.frame?.iframe?.getBoundingClientRect() ?? {};
      view.setContextMenu({ ...menu, clientX: menu.clientX + left, clientY: menu.clientY + top });
    },
  };
}
