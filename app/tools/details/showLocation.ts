import { delay } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { scrollToNote } from "../../store/eventBus.ts";
import type { LocationItem } from "./noteLocation.ts";

/** The new list is drawn, and scrolled to its top, before it is scrolled to the note. */
const SCROLL_DELAY_MS = 100;

/** Selects a folder or tag of the note's knowledge base in the left pane, and the note in its list. */
export async function showLocation(store: AppStore, note: DocEntity, { type, key, path }: LocationItem): Promise<void> {
  const { category, trees, noteList } = store;
  if (store.kb?.kb.kbGuid !== note.kbGuid) await store.setCurrentKb(getNoteKbServices(store, note));
  if (type === "folder") trees.setExpandedFolders(path, true);
  else trees.setExpandedTags(path, true);
  await category.setSelectedCategoryItem({ type, id: key });
  await delay(SCROLL_DELAY_MS);
  const listed = noteList.notes.find(({ docGuid }) => docGuid === note.docGuid);
  if (!listed) return;
  noteList.setSelectedNotes([listed]);
  scrollToNote(listed);
}
