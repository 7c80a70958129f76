import { delay } from "../../../base/index.ts";
import type { Editor } from "../../../brindle/index.ts";
import { Code, type DocEntity, type KbServices, OrvSdkError, ServerCode } from "../../../sdk/index.ts";
import { canEditOwnNote, getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { setNoteInitPosition } from "../../store/notes/openFlags.ts";
import { gotoNoteBlock } from "../../store/tabs/noteCommands.ts";
import { findNoteTab } from "../../store/tabs/tabList.ts";
import { collapseRangeEnd } from "../collapseRangeEnd.ts";
import { encodePath, findNotesOfFile } from "./findNotesOfFile.ts";
import { findNoteElsewhere, findNotesByName, toGuid, toNameGuid, type WikiLink } from "./wikiLinks.ts";

const GUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
/** A tab that was hidden has to be laid out before it can scroll. */
const SHOW_TAB_MS = 100;

/** Opens the note, by default in a tab of its own, and shows the block for a moment if one is given. */
export async function showNote(
  { tabs, noteViews }: AppStore,
  note: DocEntity,
  blockId: string,
  open?: () => void,
): Promise<void> {
  const tab = findNoteTab(tabs.openedTabs, note.docGuid);
  // A tab that was never shown loads now, as a new one does.
  const isLoaded = tab && noteViews.getNoteViewState(note.docGuid)?.operationMode;
  if (blockId && !isLoaded) setNoteInitPosition(tab?.note ?? note, blockId);
  if (open) open();
  else if (tab) tabs.setActiveTab(tab);
  else tabs.openNote(note, { openInNewTab: true });
  if (!blockId || !isLoaded) return;
  await delay(SHOW_TAB_MS);
  await gotoNoteBlock(note.docGuid, blockId);
}

/**
 * The note of a link's id. After the link was pasted into another knowledge base, that is where it came from.
 * @returns Nothing when there is none; null when that can't be said.
 */
async function findLinkedNote(
  store: AppStore,
  { kb, docApi }: KbServices,
  { name, linkId: id }: WikiLink,
): Promise<DocEntity | undefined | null> {
  // Links to a name once had the same id everywhere. They also mean the note that later ones have made here.
  for (const own of id === toGuid(name) ? [id, toNameGuid(kb, name)] : [id]) {
    try {
      return await docApi.getDoc(own, "default");
    } catch (err) {
      const { code } = OrvSdkError.from(err);
      if (code !== ServerCode.NotExistError && code !== Code.NotFound) return null;
    }
  }
  return findNoteElsewhere(store, kb, id);
}

/** Other programs write "folder/name#heading|shown text". */
async function findNotesByForeignName(
  services: KbServices,
  { name, linkId }: WikiLink,
  docGuid: string,
): Promise<DocEntity[]> {
  const path = name.replace(/(?<=[^\s|])(#\S.*)?(\|.*)?$/, "");
  // A link that was made here has an id. As a keyword it means a note to come, not one that had this name before.
  const notes = await findNotesOfFile(services, encodePath(path), docGuid, !linkId);
  const folder = path.slice(0, path.lastIndexOf("/") + 1).toLowerCase();
  // "CI/CD" doesn't mean the note "CD", unless that lies in such a folder.
  return folder ? notes.filter(({ category }) => category.toLowerCase().endsWith(`/${folder}`)) : notes;
}

/** Whether a note of this guid lies in the trash. Without a network nobody can say. */
async function isInTrash({ deletedApi }: KbServices, docGuid: string): Promise<boolean> {
  const deleted = await deletedApi.getDeletedDocs().catch(() => []);
  return deleted.some((note) => note.docGuid === docGuid);
}

/**
 * A note made from a keyword takes the link's id as its guid, which must not be that of a deleted note. The new id
 * follows from the old one, so that all links to the keyword go on sharing theirs.
 */
async function renewLinkId(store: AppStore, { docApi }: KbServices, editor: Editor, linkId: string): Promise<string> {
  const holder = await docApi.getDoc(editor.docId(), "local");
  if (!editor.isValid() || editor.auth.permission !== "w" || !canEditOwnNote(store, holder)) return linkId;
  const fresh = toGuid(linkId);
  let box = editor.getWikiBoxDataByLinkId(linkId);
  while (box) {
    editor.updateBoxData(box.id, { ...box, linkId: fresh });
    box = editor.getWikiBoxDataByLinkId(linkId);
  }
  return fresh;
}

/**
 * Opens the note of the link's id, else those of its name, else the tab of a keyword.
 * @param editor The one that shows the link.
 */
export async function openWikiLink(
  store: AppStore,
  services: KbServices,
  link: WikiLink,
  editor?: Editor,
): Promise<void> {
  const { kb } = services;
  const { name, linkId, blockId } = link;
  const note = linkId ? await findLinkedNote(store, services, link) : null;
  if (note) return showNote(store, note, blockId);
  let named = await findNotesByName(services, name);
  if (named.length === 0 && editor) named = await findNotesByForeignName(services, link, editor.docId());
  if (named.length > 0) return store.tabs.openNotesInNewTab(named);

  const keywordId = GUID.test(linkId) ? linkId : "";
  if (keywordId && note === undefined && editor && (await isInTrash(services, linkId))) {
    const fresh = await renewLinkId(store, services, editor, linkId);
    // Another link to the keyword may have got this id before, and a note since.
    if (fresh !== linkId) return openWikiLink(store, services, { ...link, linkId: fresh }, editor);
  }
  const keyword = { kb, key: `${kb.kbGuid}-${name}`, name, linkId: keywordId };
  await store.tabs.openTab({ keyword }, { openInNewTab: true });
}

/** With Ctrl or Command the linked note, if there is one, opens beside the editor's own. */
export async function handleWikiLinkClick(
  store: AppStore,
  editor: Editor,
  link: WikiLink,
  event: MouseEvent,
): Promise<void> {
  // The click has selected the link, and who comes back would write over it.
  collapseRangeEnd(document);
  const services = getNoteKbServices(store, { kbGuid: editor.auth.appId });
  const isBeside = window.orvApp.platform.isMac ? event.metaKey : event.ctrlKey;
  const note = isBeside && link.linkId ? await findLinkedNote(store, services, link) : undefined;
  if (!note) return openWikiLink(store, services, link, editor);
  const { kbGuid, docGuid } = note;
  store.tabs.updateOpenTabExtra(editor.docId(), { type: "noteExtra", kbGuid, docGuid });
}
