import { type DocChanges, type DocEntity, OrvSdkError } from "../../sdk/index.ts";
import type { AppStore } from "../store/AppStore.ts";
import { ROOT_FOLDER } from "../store/categoryItem.ts";
import { moveFolder } from "../store/folders/folderActions.ts";
import { childFolders } from "../store/folders/folderTree.ts";
import { hasFolderNamed } from "../store/folders/verifyFolderName.ts";
import { formatText } from "../texts/intl.ts";
import { toast } from "../uikit/notices/toast.ts";
import type { DropPosType } from "../uikit/dnd/dndStatus.ts";
import { placeAmongSiblings } from "../uikit/dnd/placeAmongSiblings.ts";

type NotePlace = Pick<DocChanges, "category" | "tags">;

/** Files the notes in a folder, or under a team's tag, which replaces their tags. */
export async function changeNotePath(store: AppStore, notes: readonly DocEntity[], place: NotePlace): Promise<void> {
  const user = store.requireUser();
  const kb = store.requireKb();
  const isThere = (note: DocEntity) =>
    place.category === undefined ? (note.tags ?? "") === place.tags : note.category === place.category;
  // The favorites also list notes of other knowledge bases, which have no place in this one.
  const leaving = notes.filter((note) => note.kbGuid === kb.kb.kbGuid && !isThere(note));
  const guids = leaving.map(({ docGuid }) => docGuid);
  const change = kb.docApi.updateDocInfos(guids, () => place);
  const moved = await store.noteList.showChange(leaving, change);
  if (moved.length > 0 && store.user === user) store.noteList.updateNotes(moved);
}

/** Both folders are looked up afresh: a sync may have ended during the drag. */
export async function changeFolderPath(
  store: AppStore,
  from: string,
  to: string,
  position: DropPosType,
): Promise<void> {
  const { trees } = store;
  const dragged = trees.getFolder(from);
  const target = trees.getFolder(to);
  if (!dragged || !target) return;
  const parent = position === "inner" ? target.location : target.parentLocation;
  const level = childFolders(trees.folders, parent);
  const oldParent = dragged.parentLocation;
  if (parent !== oldParent && hasFolderNamed(level, dragged.name)) {
    void toast.error(formatText("folder.duplicationOfName"));
    return;
  }

  try {
    await moveFolder(store, dragged, parent, placeAmongSiblings(level, dragged, target, position));
  } catch (err) {
    if (OrvSdkError.from(err).extern !== OrvSdkError.Extern.Sync) throw err;
    void toast.error(formatText("error.moveFolder.syncing"));
    return;
  }
  if (oldParent !== ROOT_FOLDER && childFolders(trees.folders, oldParent).length === 0) {
    trees.setExpandedFolders(trees.expandedFolders.filter((location) => location !== oldParent));
  }
}

export async function changeTagPath(store: AppStore, from: string, to: string, position: DropPosType): Promise<void> {
  const { trees } = store;
  const dragged = trees.getTag(from);
  const target = trees.getTag(to);
  // Under one of its own descendants the tag would vanish from the tree.
  if (!dragged || !target || trees.getTagFullParents(target).includes(dragged)) return;
  const parentGuid = position === "inner" ? target.tagGuid : target.parentGuid;
  const siblings = placeAmongSiblings(trees.getChildTags(parentGuid), dragged, target, position);

  const now = Date.now();
  await store
    .requireKb()
    .tagApi.sortTags(siblings.map(({ kbGuid, tagGuid }, index) => ({ kbGuid, tagGuid, parentGuid, pos: now + index })));
  await trees.refreshTags();
  if (trees.getChildTags(dragged.parentGuid).length === 0) {
    trees.setExpandedTags(trees.expandedTags.filter((guid) => guid !== dragged.parentGuid));
  }
  // A list may include the notes of the tags below.
  store.category.refreshNotes();
}
