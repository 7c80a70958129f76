import { delay } from "../../../base/index.ts";
import type { Editor } from "../../../brindle/index.ts";
import { Code, type DocEntity, GuidTools, type KbServices, OrvSdkError, ServerCode } from "../../../sdk/index.ts";
import { canEditOwnNote, getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { setNoteInitPosition } from "../../store/notes/openFlags.ts";
import { gotoNoteBlock } from "../../store/tabs/noteCommands.ts";
import { findNoteTab } from "../../store/tabs/tabList.ts";
import { collapseRangeEnd } from "../collapseRangeEnd.ts";
import type { WikiLink } from "./wikiLinks.ts";

const GUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
/** A tab that was hidden has to be laid out before it can scroll. */
const SHOW_TAB_MS = 100;

async function showNote({ tabs }: AppStore, note: DocEntity, blockId: string): Promise<void> {
  const tab = findNoteTab(tabs.openedTabs, note.docGuid);
  if (!tab) {
    if (blockId) setNoteInitPosition(note, blockId);
    return tabs.openNote(note, { openInNewTab: true });
  }
  tabs.setActiveTab(tab);
  if (!blockId) return;
  await delay(SHOW_TAB_MS);
  await gotoNoteBlock(note.docGuid, blockId);
}

/**
 * A note made from a keyword takes the link's id as its guid. The old id may be that of a deleted note, so the link
 * gets a fresh one where the user may change it.
 */
async function renewLinkId(store: AppStore, { docApi }: KbServices, editor: Editor, linkId: string): Promise<string> {
  const holder = await docApi.getDoc(editor.docId(), "local");
  const box = editor.isValid() && editor.getWikiBoxDataByLinkId(linkId);
  if (!box || editor.auth.permission !== "w" || !canEditOwnNote(store, holder)) return linkId;
  const fresh = GuidTools.gen();
  editor.updateBoxData(box.id, { ...box, linkId: fresh });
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
  const { kb, docApi } = services;
  const { name, linkId, blockId } = link;
  let isMissing = false;
  if (linkId) {
    try {
      return await showNote(store, await docApi.getDoc(linkId, "default"), blockId);
    } catch (err) {
      // After any other failure the note may well exist, and the link must go on pointing at it.
      const { code } = OrvSdkError.from(err);
      isMissing = code === ServerCode.NotExistError || code === Code.NotFound;
    }
  }
  const named = await docApi.getDocByTitle(name);
  if (named.length > 0) return store.tabs.openNotesInNewTab(named);

  let keywordId = GUID.test(linkId) ? linkId : "";
  if (keywordId && isMissing && editor) keywordId = await renewLinkId(store, services, editor, linkId);
  const keyword = { kb, key: `${kb.kbGuid}-${name}`, name, linkId: keywordId };
  await store.tabs.openTab({ keyword }, { openInNewTab: true });
}

/** With Ctrl or Command the linked note opens beside the editor's own. */
export async function handleWikiLinkClick(
  store: AppStore,
  editor: Editor,
  link: WikiLink,
  event: MouseEvent,
): Promise<void> {
  const kbGuid = editor.auth.appId;
  const isBeside = window.orvApp.platform.isMac ? event.metaKey : event.ctrlKey;
  if (!isBeside || !link.linkId) return openWikiLink(store, getNoteKbServices(store, { kbGuid }), link, editor);
  store.tabs.updateOpenTabExtra(editor.docId(), { type: "noteExtra", kbGuid, docGuid: link.linkId });
  collapseRangeEnd(document);
}
