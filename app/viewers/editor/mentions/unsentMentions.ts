// Whom the user has mentioned and who has yet to be told. A mention is listed before anything is sent, so its message
// needs neither its note to stay open, nor a network, nor this page.
import { groupBy, uniq } from "es-toolkit";
import { Logger } from "../../../../base/index.ts";
import type { DocData } from "../../../../commons/index.ts";
import { OrvSdkError } from "../../../../sdk/index.ts";
import type { AppStore } from "../../../store/AppStore.ts";
import { KEY_UNSENT_MENTIONS, LocalStore, type UnsentMention } from "../../../store/localStore.ts";
import { OfflineDocs } from "../../../store/notes/OfflineDocs.ts";
import { getNoteKbServices } from "../../../viewkit/noteKb.ts";
import type { NoteKey } from "../noteUpdates.ts";

const LOCK = "orv-unsent-mentions";
const CONFIRMING_TIMEOUT_MS = 3000;

function read(): UnsentMention[] {
  return LocalStore.get(KEY_UNSENT_MENTIONS) ?? [];
}

export function forgetMentions(boxIds: readonly string[]): void {
  const rest = read().filter(({ boxId }) => !boxIds.includes(boxId));
  LocalStore.set(KEY_UNSENT_MENTIONS, rest);
}

export function keepMentions(mentions: readonly UnsentMention[]): void {
  forgetMentions(mentions.map(({ boxId }) => boxId));
  LocalStore.set(KEY_UNSENT_MENTIONS, [...read(), ...mentions]);
}

/** An open editor is ahead of the disk. */
async function readDocument(store: AppStore, note: NoteKey): Promise<DocData | null | undefined> {
  const roots = Array.from(document.querySelectorAll<HTMLElement>(".root-container"));
  const editors = roots.map((root) => window.Brindle.getEditor(root));
  const open = editors.find(({ auth, loaded, isLocal }) => loaded && !isLocal() && auth.docId === note.docGuid);
  // The message leads to the mention, of which the server has to know by then.
  await open?.doc?.whenConfirmed(CONFIRMING_TIMEOUT_MS);
  return open?.doc?.data() ?? new OfflineDocs(store.requireUser()).read(note);
}

/** @param mentions Of one note and one type. */
async function send(store: AppStore, mentions: readonly UnsentMention[]): Promise<void> {
  const [first] = mentions;
  if (!first) return;
  const { kbGuid, docGuid, messageType } = first;
  const doc = await readDocument(store, first);
  const text = doc && JSON.stringify(doc);
  const present = mentions.filter(({ boxId }) => !text || text.includes(boxId));
  if (present.length > 0 && store.kbs?.getKb(kbGuid)) {
    const { docApi } = getNoteKbServices(store, first);
    const memberIds = uniq(present.map(({ memberId }) => memberId));
    try {
      await docApi.sendMessage(docGuid, messageType, memberIds);
    } catch (err) {
      if (!OrvSdkError.isRefusal(err)) throw err;
      // The server may not have heard of the note yet.
      const note = await docApi.getDoc(docGuid, "local").catch(() => undefined);
      if (note?.version === 0) throw err;
    }
  }
  forgetMentions(mentions.map(({ boxId }) => boxId));
}

/**
 * Tells whoever is still mentioned in the note. What fails stays in the list, so call it after each sync.
 * @param boxIds Those that needn't wait any longer.
 */
export async function sendMentions(store: AppStore, boxIds: readonly string[] = []): Promise<void> {
  await navigator.locks.request(LOCK, async () => {
    if (!store.kbs) return;
    const isDue = ({ userGuid, boxId, dueMs }: UnsentMention) =>
      userGuid === store.user?.account.userGuid && (dueMs <= Date.now() || boxIds.includes(boxId));
    const byMessage = groupBy(read().filter(isDue), ({ docGuid, messageType }) => `${docGuid}:${messageType}`);
    for (const mentions of Object.values(byMessage))
      await send(store, mentions).catch((err: unknown) => Logger.error("Failed to notify mentioned members", { err }));
  });
}
