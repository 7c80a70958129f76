import { groupBy } from "es-toolkit";
import { delay, Logger } from "../../base/index.ts";
import { type DocEntity, OrvSdkError } from "../../sdk/index.ts";
import type { AppStore } from "../store/AppStore.ts";
import { ROOT_TAG_ITEM_ID } from "../store/categoryItem.ts";
import { scrollToNote } from "../store/eventBus.ts";
import { locationChain } from "../store/folders/folderTree.ts";
import { formatText } from "../texts/intl.ts";
import { isCoEditNote } from "../store/notes/noteKinds.ts";
import { OfflineDocs } from "../store/notes/OfflineDocs.ts";
import { saveOpenBodies } from "../store/tabs/noteCommands.ts";
import { changeMark } from "../store/notes/noteMarks.ts";
import { toast } from "../uikit/notices/toast.ts";
import { getNoteKbServices } from "./noteKb.ts";

// The commands of the note list's rows and menu. Each goes through the note's own knowledge base.

type Notes = readonly DocEntity[];

/** Lets the row shrink away before the new favorites replace the list. */
const UNFAVORITE_DELAY_MS = 400;
/** So many are stored before their rows have shrunk away. */
const FEW_NOTES = 20;
/** The folder's list is drawn, and scrolled to its top, before it is scrolled to the note. */
const GOTO_SCROLL_DELAY_MS = 100;

function byKb(notes: Notes): [kb: { kbGuid: string }, notes: DocEntity[]][] {
  return Object.entries(groupBy(notes, (note) => note.kbGuid)).map(([kbGuid, own]) => [{ kbGuid }, own]);
}

function deletedGuidsOf(notes: Notes): string[] {
  return notes.flatMap((note) => note.deletedInfo?.deletedGuid ?? []);
}

/** The rows leave before the work is done, and come back if it fails. */
async function withRowsRemoved({ noteList }: AppStore, notes: Notes, work: () => Promise<void>): Promise<void> {
  noteList.removeNoteFromList(...notes);
  try {
    await work();
  } catch (error) {
    noteList.restoreNoteToList(...notes);
    throw error;
  }
}

/** The records say so only after a pause in the typing, and what they say of a deleted note decides what the trash gets. */
async function markUnsentEdits(store: AppStore, notes: Notes): Promise<void> {
  const unconfirmed = await new OfflineDocs(store.requireUser()).readUnconfirmedIds();
  const unsent = notes.filter(
    ({ type, kbGuid, docGuid }) => isCoEditNote(type) && unconfirmed.includes(`${kbGuid}:${docGuid}`),
  );
  await Promise.all(
    unsent.map((note) =>
      getNoteKbServices(store, note).docApi.updateCollaborationDocStatus(note.docGuid, "localDataModified"),
    ),
  );
}

/** Moves notes to the trash. Of an author's selection only their own may go: the others keep their rows and tabs. */
export async function deleteNotes(store: AppStore, notes: Notes): Promise<void> {
  const { noteList, tabs } = store;
  // Whoever sees that hundreds have gone may close the window, and must not find them again.
  const areFew = notes.length <= FEW_NOTES;
  if (areFew) noteList.removeNoteFromList(...notes);
  for (const note of notes) tabs.readyCloseNote(note, true);

  const report = (err: unknown) => Logger.error("Failed to look for unsent edits", { err });
  const deleteAll = async () => {
    await Promise.all([saveOpenBodies(notes).catch(report), markUnsentEdits(store, notes).catch(report)]);
    return Promise.allSettled(
      byKb(notes).map(async ([kb, own]) => getNoteKbServices(store, kb).docApi.deleteDoc(...own)),
    );
  };
  const outcomes = await noteList.showChange(notes, deleteAll());
  const failure = outcomes.find((outcome) => outcome.status === "rejected");
  const kept = new Set(failure && (await stillStored(store, notes)));
  const gone = notes.filter((note) => !kept.has(note));
  if (!areFew) noteList.removeNoteFromList(...gone);

  await tabs.forceCloseNotes(gone);
  if (!failure) return;
  for (const note of kept) tabs.readyCloseNote(note, false);
  noteList.restoreNoteToList(...kept);
  // The command may have been given twice.
  const wereGone = kept.size === 0 && OrvSdkError.from(failure.reason).code === OrvSdkError.Code.NotFound;
  if (!wereGone) throw failure.reason;
}

async function stillStored(store: AppStore, notes: Notes): Promise<DocEntity[]> {
  const reads = await Promise.allSettled(
    notes.map(async (note) => getNoteKbServices(store, note).docApi.getDoc(note.docGuid, "local")),
  );
  return notes.filter((_note, index) => reads[index]?.status === "fulfilled");
}

export async function recoverNotes(store: AppStore, notes: Notes): Promise<void> {
  const { deletedApi, docApi } = store.requireKb();
  await withRowsRemoved(store, notes, () => deletedApi.recoverDeleted(...deletedGuidsOf(notes)));
  // Whoever has recovered a note looks for it in its folder.
  docApi.startSyncKb(undefined, 0);
  void toast.success(formatText("note.recoverSuccess"));
}

export async function deleteNotesForGood(store: AppStore, notes: Notes): Promise<void> {
  await store.requireKb().deletedApi.deleteDeleted(...deletedGuidsOf(notes));
  store.noteList.removeNoteFromList(...notes);
  for (const note of notes) await store.tabs.closeNote(note);
}

export async function addFavorite(store: AppStore, note: DocEntity): Promise<void> {
  await store.requireUser().favoriteApi.createFavorite(note.kbGuid, note.docGuid, "doc");
  await store.favoriteList.refreshFavorite();
}

export async function removeFavorite(store: AppStore, note: DocEntity): Promise<void> {
  const { favoriteList, noteList } = store;
  const favorite = favoriteList.favorites.find(({ isDocument, guid }) => isDocument && guid === note.docGuid);
  if (!favorite) return;
  const { favoriteApi } = store.requireUser();
  if (noteList.notesOptions.type === "favorite") {
    await withRowsRemoved(store, [note], () =>
      delay(UNFAVORITE_DELAY_MS).then(() => favoriteApi.deleteFavorite(favorite)),
    );
  } else {
    await favoriteApi.deleteFavorite(favorite);
  }
  await favoriteList.refreshFavorite();
}

/** A search result isn't queried again, so its row is changed here. */
export async function switchTop(store: AppStore, note: DocEntity): Promise<void> {
  const { docApi } = getNoteKbServices(store, note);
  await docApi.switchTop(note.docGuid);
  store.noteList.setNoteTop(note, (await docApi.getDoc(note.docGuid)).top);
}

export async function removeCovers(store: AppStore, notes: Notes): Promise<void> {
  const covered = notes.filter((note) => note.coverImage > 0);
  const removals = byKb(covered).map(async ([kb, own]) =>
    getNoteKbServices(store, kb).docApi.deleteCoverImage(...own.map(({ docGuid }) => docGuid)),
  );
  const changed = await store.noteList.showChange(covered, Promise.all(removals));
  store.noteList.updateNotes(changed.flat());
}

/** Adds a colour mark to the notes or takes it off them. A failure is shown. */
export async function setMark(store: AppStore, notes: Notes, mark: string, present: boolean): Promise<void> {
  const withMark = (note: DocEntity) => ({ markers: changeMark(note, mark, present) });
  const changes = byKb(notes).map(async ([kb, own]) => {
    const guids = own.map(({ docGuid }) => docGuid);
    return getNoteKbServices(store, kb).docApi.updateDocInfos(guids, withMark);
  });
  const outcomes = await store.noteList.showChange(notes, Promise.allSettled(changes));
  const changed = outcomes.flatMap((outcome) => (outcome.status === "fulfilled" ? outcome.value : []));
  store.noteList.updateNotes(changed);
  if (changed.length === notes.length) return;

  const failure = outcomes.find((outcome) => outcome.status === "rejected");
  Logger.error("Failed to change a mark", { err: failure?.reason });
  void toast.error(formatText(present ? "error.action.addMark" : "error.action.removeMark"));
}

/** Leaves a search result for the folder that holds the note; in a team that is its first tag. */
export async function gotoFolder(store: AppStore, note: DocEntity): Promise<void> {
  const { category, trees, noteList } = store;
  if (store.isPersonalKb) {
    trees.setExpandedFolders(locationChain(note.category), true);
    await category.setSelectedCategoryItem({ type: "folder", id: note.category });
  } else {
    const tag = trees.getTag(note.tagGuids[0] ?? "");
    if (tag)
      trees.setExpandedTags(
        trees.getTagFullParents(tag).map(({ tagGuid }) => tagGuid),
        true,
      );
    await category.setSelectedCategoryItem({ type: "tag", id: tag?.tagGuid ?? ROOT_TAG_ITEM_ID });
  }
  await delay(GOTO_SCROLL_DELAY_MS);
  const listed = noteList.notes.find(({ docGuid }) => docGuid === note.docGuid);
  if (!listed) return;
  noteList.setSelectedNotes([listed]);
  scrollToNote(listed);
}
