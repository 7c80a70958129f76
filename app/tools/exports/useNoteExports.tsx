import { once } from "es-toolkit";
import { type ReactNode, useEffect, useState } from "react";
import { convertToValidFilename, isLiteNote } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { extractNoteTitle, isCoEditNote } from "../../store/notes/noteKinds.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { followExport, followPicture } from "./followExport.ts";
import { bringUpToDate } from "../../viewkit/bringUpToDate.ts";
import { tellMissingPictures } from "./tellMissingPictures.ts";
import { useReadableNote } from "./useReadableNote.tsx";
import { lazyComponent } from "../../uikit/lazyComponent.ts";

const ExportImageDialog = lazyComponent(async () => (await import("./ExportImageDialog.tsx")).ExportImageDialog);

type ExportKind = "pdf" | "word" | "photo" | "markdown";

/** Word and Markdown are made from a note's document, the others by the desktop shell. */
export function getExportKinds(note: DocEntity): ExportKind[] {
  const { isDesktopApp, isMobile } = window.orvApp;
  const hasDocument = isCoEditNote(note.type) || isLiteNote(note.type);
  const offered = {
    pdf: isDesktopApp,
    word: hasDocument && !isMobile,
    photo: isDesktopApp,
    markdown: hasDocument && isDesktopApp,
  };
  return (["pdf", "word", "photo", "markdown"] as const).filter((kind) => offered[kind]);
}

async function savePdf(note: DocEntity, callbackName: string): Promise<void> {
  const { category, kbGuid, docGuid } = note;
  await followPicture(callbackName, note, (progressCallback) => {
    const options = { progressCallback, landscape: false, pageSize: "A4", printBackground: true } as const;
    window.orvApp.windowManager.exportPdf(category, kbGuid, docGuid, extractNoteTitle(note), options);
  });
}

async function saveWord(note: DocEntity, callbackName: string): Promise<void> {
  const { exportDocx } = await import("./exportDocx.ts");
  const missing: string[] = [];
  const bytes = await exportDocx(note, (name) => missing.push(name));
  const fileName = `${convertToValidFilename(extractNoteTitle(note))}.docx`;
  const isWritten = await followExport(callbackName, note.docGuid, (name) =>
    window.orvApp.windowManager.saveFile(fileName, bytes, note.docGuid, note.kbGuid, name),
  );
  if (isWritten) tellMissingPictures(missing);
}

async function saveMarkdown(note: DocEntity): Promise<void> {
  await (await import("./exportMarkdown.ts")).exportMarkdown(note);
}

export interface NoteExports {
  /** Under way: a PDF or Word export until it ends, any other until its dialog opens. Meanwhile none starts from this place. */
  busy?: { kind: ExportKind; docGuid: string };
  /** `onEnd` is called once: when a PDF or Word export has ended, however it did, and before a dialog opens. */
  start(kind: ExportKind, note: DocEntity, onEnd?: () => void): void;
  /** To be rendered by the caller: the dialog of the picture export, and the question for a password. */
  dialog: ReactNode;
}

/** The exports of one place, which names its own progress functions. A failure shows a toast, also after it has gone. */
export function useNoteExports(callbackNames: { pdf: string; word: string }): NoteExports {
  const store = useAppStore();
  const [busy, setBusy] = useState<NoteExports["busy"]>();
  const [photo, setPhoto] = useState<{ note: DocEntity; end: () => void }>();
  useEffect(() => photo?.end, [photo]);
  const { whileReadable, prompt } = useReadableNote();

  const save = (kind: ExportKind, note: DocEntity): Promise<void> => {
    if (kind === "photo") return new Promise((end) => setPhoto({ note, end }));
    if (kind === "markdown") return saveMarkdown(note);
    return (kind === "pdf" ? savePdf : saveWord)(note, callbackNames[kind]);
  };

  const start: NoteExports["start"] = (kind, listed, onEnd) => {
    if (busy) return;
    const own = { kind, docGuid: listed.docGuid };
    setBusy(own);
    const endBusy = () => setBusy((current) => (current === own ? undefined : current));
    const closeMenu = once(() => onEnd?.());
    const run = async () => {
      const note = await bringUpToDate(store, listed);
      const opensDialog = kind === "photo" || kind === "markdown";
      if (opensDialog) endBusy();
      // A question for the password may follow.
      if (opensDialog || note.protected) closeMenu();
      await whileReadable(note, () => save(kind, note));
    };
    const exporting = run().finally(() => {
      endBusy();
      closeMenu();
    });
    toastOnError(exporting, "export.fail");
  };

  const dialog = (
    <>
      {prompt}
      {photo && <ExportImageDialog open note={photo.note} onClose={() => setPhoto(undefined)} />}
    </>
  );
  return { busy, start, dialog };
}
