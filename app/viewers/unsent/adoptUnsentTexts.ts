import { reaction } from "mobx";
import { Logger } from "../../../base/index.ts";
import type { SetAsideDoc } from "../../../brindle/index.ts";
import { type DocData, docData2TextWithoutTitle, getAllResources, toPlainText } from "../../../commons/index.ts";
import { Code, type DocEntity, Extern, OrvSdkError, type StrandedNote } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { getNoteTemplate } from "../../store/notes/legacyNotes.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { buildCoNoteResourceUrl } from "../../store/notes/resourceUrls.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { type NoteKey, updateNoteTextAbstract } from "../editor/noteUpdates.ts";
import { announceUnsentText } from "./announceUnsentText.tsx";
import { keepAsOwnNote } from "./keepAsOwnNote.ts";

const CERT_FAULTS: Record<number, MessageId> = {
  [Code.AuthError]: "error.invalidPassword",
  [Code.NotFound]: "error.noOwnCert",
};
const LOCK = "orv-unsent-texts";
const announcedLocked = new Set<string>();

function titleOf({ blocks }: DocData): string {
  return toPlainText(blocks[0]?.text ?? []).trim();
}

/** The title of a co-edited note is its first block. */
function withTitle(data: DocData, title: string): DocData {
  const [first, ...rest] = data.blocks;
  return first?.text ? { ...data, blocks: [{ ...first, text: [{ insert: title }] }, ...rest] } : data;
}

/**
 * Has the sync worker queue the text's files for the new note. It sends those that only this device has, and the service
 * gives the note the others. One that nobody has any more is missing there as it was in the old note.
 */
async function addFiles(store: AppStore, { kbGuid, docGuid }: NoteKey, data: DocData): Promise<void> {
  const { kbServer } = getNoteKbServices(store, { kbGuid }).kb;
  const add = async (name: string) => {
    const address = buildCoNoteResourceUrl(kbServer, kbGuid, docGuid, name);
    if (address !== name) await fetch(address, { method: "POST", body: "{}" });
  };
  await Promise.allSettled(getAllResources(data).map(add));
}

/** The list may still show the beginning of the text that the note doesn't have any more. */
async function correctAbstract(store: AppStore, docs: OfflineDocs, from: NoteKey): Promise<void> {
  const doc = store.kbs?.getKb(from.kbGuid) && (await docs.read(from));
  if (doc) updateNoteTextAbstract(from, () => docData2TextWithoutTitle(doc));
}

async function adopt(store: AppStore, docs: OfflineDocs, text: SetAsideDoc): Promise<DocEntity> {
  const from = { kbGuid: text.from.appId, title: titleOf(text.data) };
  return keepAsOwnNote(store, from, async (fields) => {
    const { docApi } = getNoteKbServices(store, fields);
    await addFiles(store, { kbGuid: fields.kbGuid, docGuid: text.docId }, text.data);
    // A window that was closed before the last step has made the record already.
    const known = await docApi.getDoc(text.docId, "local").catch(() => undefined);
    const note = known ?? (await docApi.createDoc({ ...fields, docGuid: text.docId, type: "collaboration" }));
    await docs.releaseSetAside(text, note, withTitle(text.data, note.title));
    updateNoteTextAbstract(note, () => docData2TextWithoutTitle(text.data));
    const origin = { kbGuid: text.from.appId, docGuid: text.from.docId };
    logFailure(correctAbstract(store, docs, origin), "Failed to correct the abstract");
    return note;
  });
}

/**
 * @param heir Of the note's text, where that lay with the editor.
 * @param password Of a protected text.
 */
async function adoptStranded(
  store: AppStore,
  from: StrandedNote,
  heir?: DocEntity,
  password = store.getCertPassword(from.kbGuid),
): Promise<void> {
  if (heir || !from.hasOwnContent) {
    const { docApi } = await store.requireUser().getPersonalKbService();
    return docApi.releaseStrandedNote(from, heir);
  }
  await keepAsOwnNote(store, from, (fields) =>
    getNoteKbServices(store, fields).docApi.adoptStrandedNote(from, fields, getNoteTemplate(), password),
  );
}

/** Once, although each sync comes upon it again. */
async function announceLocked(store: AppStore, from: StrandedNote, error: unknown): Promise<void> {
  const { kbGuid, docGuid } = from;
  if (announcedLocked.has(docGuid)) return;
  const title = extractNoteTitle(from);
  if (store.kbs?.getKb(kbGuid) && OrvSdkError.from(error).code === Code.AuthError) {
    // Its page asks for the password.
    const note = await getNoteKbServices(store, from).docApi.getDoc(docGuid, "local");
    const open = () => store.tabs.openNote(note, { openInNewTab: true });
    announceUnsentText(store, "locked", { title, docGuid, open });
  } else {
    const unlock = async (password: string) => {
      try {
        await navigator.locks.request(LOCK, () => adoptStranded(store, from, undefined, password));
      } catch (cause) {
        throw new Error(describeFailure(cause, undefined, CERT_FAULTS), { cause });
      }
    };
    announceUnsentText(store, "locked", { title, docGuid, unlock });
  }
  announcedLocked.add(docGuid);
}

/** It lacks a password, or the user has no certificate yet that would protect the new note. */
function isLocked(error: unknown): boolean {
  const { code, extern } = OrvSdkError.from(error);
  return extern === Extern.Encrypt && code in CERT_FAULTS;
}

/**
 * Gives what the server won't take for its note a note of the user's own: texts that the editor has set aside, and all
 * that this device alone has of notes in which the user may no longer write. The next sync sends them as it does any note
 * that was made here.
 */
export async function adoptUnsentTexts(store: AppStore): Promise<void> {
  const docs = new OfflineDocs(store.requireUser());
  // What fails stays where it is, and the next sync tries again.
  const report = (err: unknown) => Logger.error("Failed to keep unsent text", { err });
  await navigator.locks.request(LOCK, async () => {
    const heirs = new Map<string, DocEntity>();
    for (const text of await docs.readSetAside())
      await adopt(store, docs, text).then((note) => heirs.set(text.from.docId, note), report);
    const { docApi } = await store.requireUser().getPersonalKbService();
    for (const note of await docApi.findStrandedNotes()) {
      const adopting = adoptStranded(store, note, heirs.get(note.docGuid));
      await adopting
        .catch((err: unknown) => (isLocked(err) ? announceLocked(store, note, err) : report(err)))
        .catch(report);
    }
  });
}

/** Sees to a text at once, whatever has become of the editor that it was written in. */
export function startAdoptingUnsentTexts(store: AppStore): void {
  const adoptNow = () => {
    if (store.user) logFailure(adoptUnsentTexts(store), "Failed to keep unsent text");
  };
  window.Brindle.onTextSetAside(adoptNow);
  // Protected text may have waited for its password, and its own note may be gone.
  reaction(() => Array.from(store.certPasswordMap), adoptNow);
}
