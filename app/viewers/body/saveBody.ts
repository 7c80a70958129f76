import { isLiteNote } from "../../../base/index.ts";
import { Code, type KbServices, mergePages, OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { NoteKey } from "../editor/noteUpdates.ts";
import type { LostNote } from "../unsent/keepUnsentBody.ts";
import { findUsedResources } from "./findUsedResources.ts";
import { unlockAgain } from "./unlockedNotes.ts";

/** What is stored of a note that is not collaborative. */
export interface NoteBody {
  html: string;
  /** The source of the abstract. */
  text: string;
  resourceNames: string[];
  /** Those that no stored page has named yet, as far as they are at hand. */
  files?: ReadonlyMap<string, File>;
}

export interface StoredPage {
  html: string;
  /** By which the note's record tells this body from every other. */
  dataMd5: string;
}

const channel = new BroadcastChannel("orv-stored-bodies");

/** The other windows read the record again at once, with or without a network. */
export function tellOtherWindows({ kbGuid, docGuid }: NoteKey): void {
  channel.postMessage({ kbGuid, docGuid } satisfies NoteKey);
}

export function followOtherWindows(store: AppStore): void {
  channel.addEventListener("message", ({ data: note }: MessageEvent<NoteKey>) => {
    if (!store.user || !store.kbs?.getKb(note.kbGuid)) return;
    const { docApi } = getNoteKbServices(store, note);
    logFailure(docApi.refreshDocList(note.docGuid), "Failed to refresh the note list");
    logFailure(store.tabs.updateOpenedNotes(), "Failed to reload tab notes");
  });
}

interface ReadPage extends StoredPage {
  type: string;
  /** Of the note's resources. */
  names: string[];
}

/** A protected note is unlocked for it. */
export async function readStoredPage(kb: KbServices, docGuid: string, password: string | undefined): Promise<ReadPage> {
  const { docApi } = kb;
  // Before the page: with a mark that is newer than its page, the next save would replace one that nobody has read.
  const note = await docApi.getDoc(docGuid, "local");
  try {
    // A sync that brings a newer body leaves only its package.
    if (note.protected && password) await unlockAgain(docApi, note, password);
    const html = await docApi.getHtml(docGuid);
    return { html, dataMd5: note.dataMd5, type: note.type, names: await docApi.getResources(docGuid) };
  } catch (err) {
    const { dataMd5, protected: isProtected } = await docApi.getDoc(docGuid, "local");
    if (dataMd5 === note.dataMd5 && isProtected === note.protected) throw err;
    // Such a sync has ended just now, or somebody has encrypted or decrypted the note.
    return readStoredPage(kb, docGuid, password);
  }
}

/**
 * Stores a body together with what else has been written since it was made.
 * @param bases What it may have been made from. Without any it replaces whatever is stored.
 * @throws OrvSdkError Conflict when the note is of another kind by now.
 */
export async function saveBody(
  store: AppStore,
  note: LostNote,
  body: NoteBody,
  bases: StoredPage[],
  password: string | undefined,
): Promise<StoredPage> {
  const kb = getNoteKbServices(store, note);
  let { html, resourceNames } = body;
  let basedOn = bases[0]?.dataMd5;
  for (;;) {
    try {
      const options = { password, basedOn, files: body.files };
      const { dataMd5 } = await kb.docApi.saveHtml(note.docGuid, html, body.text, resourceNames, options);
      tellOtherWindows(note);
      return { html, dataMd5 };
    } catch (err) {
      if (OrvSdkError.from(err).code !== Code.Conflict) throw err;
      const stored = await readStoredPage(kb, note.docGuid, password);
      if (isLiteNote(stored.type) !== isLiteNote(note.type)) throw err;
      const base = bases.find((page) => page.html === stored.html) ?? bases[0];
      html = mergePages(note.type, base?.html, stored.html, body.html);
      if (html === stored.html) return stored;
      resourceNames = [...new Set([...body.resourceNames, ...findUsedResources(html, stored.names)])];
      basedOn = stored.dataMd5;
    }
  }
}
