import type { Editor } from "../../../brindle/index.ts";
import { delay } from "../../../base/index.ts";
import { enableInitEdit } from "../../store/notes/openFlags.ts";
import { editNote } from "../../store/tabs/noteCommands.ts";
import { findNoteTab } from "../../store/tabs/tabList.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { canEditOwnNote, getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { NoteKey } from "./noteUpdates.ts";

const CHECK_EVERY_MS = 100;
const OPEN_TIMEOUT_MS = 15_000;

/** Blocks and boxes of a note. Its tab may have been closed and opened again since somebody last asked. */
function findElements(docGuid: string, selector: string): { editor: Editor; element: HTMLElement }[] {
  return Array.from(document.querySelectorAll<HTMLElement>(selector), (element) => ({
    editor: window.Brindle.getEditor(element),
    element,
  })).filter(({ editor }) => editor.auth.docId === docGuid);
}

function isWritable({ editor, element }: { editor: Editor; element: HTMLElement }): boolean {
  const block = element.closest<HTMLElement>(".editor-block");
  return block !== null && editor.isBlockWritable(block);
}

/** A block or box, in whichever editor may change it. */
export function findWritable(docGuid: string, elementId: string): { editor: Editor; element: HTMLElement } | undefined {
  return findElements(docGuid, `[id="${CSS.escape(elementId)}"]`).find(isWritable);
}

/** As `findWritable`, but opens the note for it. Nothing when the note lacks the block or box, or can't be changed. */
export async function openWritable({ kbGuid, docGuid }: NoteKey, elementId: string): Promise<Editor | undefined> {
  // A comment is written in an editor of its own, whatever the note's state.
  const isOpen = () =>
    findElements(docGuid, ".root-container > .editor-block:first-child").some(
      (first) => !first.editor.isChildEditor() && isWritable(first),
    );
  const found = findWritable(docGuid, elementId);
  if (found || isOpen()) return found?.editor;
  const store = getAppStore();
  const note = await getNoteKbServices(store, { kbGuid }).docApi.getDoc(docGuid, "local");
  if (!canEditOwnNote(store, note)) return undefined;
  if (findElements(docGuid, ".root-container").length > 0) {
    await editNote(docGuid);
  } else {
    // A tab that was never shown loads now, with its own record.
    const unseen = findNoteTab(store.tabs.openedTabs, docGuid)?.note ?? note;
    enableInitEdit(unseen);
    store.tabs.openNote(unseen, { openInNewTab: true });
  }
  for (const end = Date.now() + OPEN_TIMEOUT_MS; Date.now() < end; await delay(CHECK_EVERY_MS)) {
    const opened = findWritable(docGuid, elementId);
    if (opened || isOpen()) return opened?.editor;
  }
  return undefined;
}
