import type { DocData } from "../../../commons/index.ts";
import {
  type CreateDocParams,
  type DocEntity,
  GuidTools,
  OrvSdkError,
  type TemplateEntity,
} from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { type CategoryItem, ROOT_TAG_ITEM_ID } from "../categoryItem.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { isValidLocation } from "./isValidLocation.ts";
import { getNoteTemplate } from "./legacyNotes.ts";
import { EarlyKeys } from "./EarlyKeys.ts";
import { isCoEditNote } from "./noteKinds.ts";
import { OfflineDocs } from "./OfflineDocs.ts";
import { enableInitEdit } from "./openFlags.ts";

const DEFAULT_LOCATION = "/My Notes/";

/** The folder or tag that an item of the left pane stands for, itself or as a favorite. */
function idOf(item: CategoryItem | null, type: "folder" | "tag"): string | undefined {
  if (item?.type === type) return item.id;
  const favorite = item?.type === "favorite" ? item.obj : undefined;
  return favorite?.type === type ? favorite.guid : undefined;
}

/** Where the left pane's selection puts a new note. The selection moves there, so that the list will show the note. */
function placeNewNote(store: AppStore): { category: string; tags: string } {
  const { category: selection, isPersonalKb } = store;
  const select = (item: CategoryItem) => logFailure(selection.setSelectedCategoryItem(item), "Failed to list notes");
  const item = selection.isTrashCategory() ? null : selection.selectedCategoryItem;
  const tag = idOf(item, "tag");
  const tags = tag && tag !== ROOT_TAG_ITEM_ID ? tag : "";

  if (!isPersonalKb) {
    if (!item) select({ type: "tag", id: ROOT_TAG_ITEM_ID });
    return { category: `/${store.requireUser().account.userId}/`, tags };
  }
  const folder = idOf(item, "folder");
  const category = isValidLocation(folder) ? folder : DEFAULT_LOCATION;
  if (item?.id !== category) select({ type: "folder", id: category });
  return { category, tags };
}

async function storeNewNote(
  store: AppStore,
  type: string,
  title: string,
  extra?: Partial<CreateDocParams>,
  docData?: DocData,
  template?: TemplateEntity,
): Promise<DocEntity> {
  const user = store.requireUser();
  const { kb, docApi } = store.requireKb();
  const { kbGuid } = kb;
  const password = kb.isEncrypt ? store.getCertPassword(kbGuid) : undefined;
  OrvSdkError.assert(!kb.isEncrypt || password, "no cert password");

  const kind = kb.isEncrypt && isCoEditNote(type) ? "" : type;
  const place = { kbGuid, docGuid: GuidTools.gen(), ...placeNewNote(store) };
  const fields = { ...place, title, type: kind, protected: 0, ...extra };
  const createDocument = () => new OfflineDocs(user).create(fields, docData);
  if (!isCoEditNote(fields.type)) fields.html = getNoteTemplate();
  // First, since a note without a document would never open.
  else if (!template) await createDocument();
  const note = await (password ? docApi.createProtectedDoc(fields, password) : docApi.createDoc(fields));

  if (template) {
    note.template = template;
    // The server makes the document. When it can't, the note gets an empty one.
    await docApi.createTemplateDoc(kbGuid, template, note).catch(async (err: unknown) => {
      await createDocument();
      throw err;
    });
    note.title = template.title;
  }
  return note;
}

/**
 * Makes a note in the current knowledge base and opens it for editing. An encrypted knowledge base gets a protected
 * page in place of a collaborative note; ask for its password first.
 *
 * @param extra Fields that win over all others.
 * @param docData The first document of a collaborative note.
 */
export async function createNote(
  store: AppStore,
  type: string,
  title = "New Title",
  extra?: Partial<CreateDocParams>,
  docData?: DocData,
  template?: TemplateEntity,
): Promise<void> {
  const { user } = store;
  const keys = new EarlyKeys();
  const note = await storeNewNote(store, type, title, extra, docData, template).catch((err: unknown) => {
    keys.drop();
    throw err;
  });
  if (store.user !== user) return keys.drop();

  enableInitEdit(note);
  keys.keepFor(note.docGuid);
  store.noteList.setWaitForSelectNotes([note]);
  const openInNewTab = store.display.openNoteInNewTabAlways;
  logFailure(store.tabs.openTab({ note }, { openInNewTab }), "Failed to open the new note");
}
