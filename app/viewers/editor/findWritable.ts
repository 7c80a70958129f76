import type { Editor } from "../../../brindle/index.ts";
import { delay } from "../../../base/index.ts";
import { enableInitEdit } from "../../store/notes/openFlags.ts";
import { editNote } from "../../store/tabs/noteCommands.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { canEditOwnNote, getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { NoteKey } from "./noteUpdates.ts";

const CHECK_EVERY_MS = 100;
const OPEN_TIMEOUT_MS = 15_000;

/** The editors that show a part of a note. Its tab may have been closed and opened again since somebody last asked. */
function findEditors(docGuid: string, elementId: string): { editor: Editor; element: HTMLElement }[] {
  return Array.from(document.querySelectorAll<HTMLElement>(`[id="${CSS.escape(elementId)}"]`), (element) => ({
    editor: window.Brindle.getEditor(element),
    element,
  })).filter(({ editor }) => editor.auth.docId === docGuid);
}

/** A block or box, in whichever editor may change it. */
export function findWritable(docGuid: string, elementId: string): { editor: Editor; element: HTMLElement } | undefined {
  return findEditors(docGuid, elementId).find(({ editor, element }) => {
    const block = element.closest<HTMLElement>(".editor-block");
    return block && editor.isBlockWritable(block);
  });
}

/** As `findWritable`, but opens the note for it. Nothing when the note lacks the block or box, or can't be changed. */
export async function openWritable({ kbGuid, docGuid }: NoteKey, elementId: string): Promise<Editor | undefined> {
  const found = findWritable(docGuid, elementId);
  if (found) return found.editor;
  const store = getAppStore();
  const note = await getNoteKbServices(store, { kbGuid }).docApi.getDoc(docGuid, "local");
  if (!canEditOwnNote(store, note)) return undefined;
  if (findEditors(docGuid, elementId).length > 0) {
    await editNote(docGuid);
  } else {
    enableInitEdit(note);
    store.tabs.openNote(note, { openInNewTab: true });
  }
  for (const end = Date.now() + OPEN_TIMEOUT_MS; Date.now() < end; await delay(CHECK_EVERY_MS)) {
    const opened = findWritable(docGuid, elementId);
    if (opened) return opened.editor;
  }
  return undefined;
}
