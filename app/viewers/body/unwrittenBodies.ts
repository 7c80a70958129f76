// A closing page can finish no write to the database. It leaves the note's body here, and another window or the next
// start stores it. That of a protected note is left encrypted, and waits until the note is unlocked again.
import { gcm } from "@noble/ciphers/aes.js";
import { managedNonce } from "@noble/ciphers/utils.js";
import { base64ToBytes, bytesToBase64, type Disposer } from "../../../base/index.ts";
import { Code, type KbServices, OrvSdkError, type WrappedKey } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { KEY_UNREADABLE_BODY, KEY_UNWRITTEN_BODY, type LeftText, LocalStore } from "../../store/localStore.ts";
import type { NoteKey } from "../editor/noteUpdates.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { isFinalRefusal, keepUnsentBody, type LostNote } from "../unsent/keepUnsentBody.ts";
import { type NoteBody, saveBody, type StoredPage } from "./saveBody.ts";
import { lockUnlessShown } from "./unlockedNotes.ts";

const KEY_ROUNDS = 200_000;

/** Of a note there may be several: each view has an id of its own. Earlier releases left one, under the note's key alone. */
function storageKey({ kbGuid, docGuid }: NoteKey, viewId?: string) {
  return `${KEY_UNWRITTEN_BODY}${kbGuid}:${docGuid}${viewId ? `:${viewId}` : ""}` as const;
}

/** An older page, written as the newer one with another text in place of what stands from `start` to `end`. */
interface LeftBase {
  dataMd5: string;
  start: number;
  end: number;
  text: string;
}

/** With what is needed of the record, which may be gone when the body is stored. Earlier releases left no bases. */
type LeftBody = NoteBody & Partial<LostNote> & { bases?: LeftBase[] };

function shorten({ html, dataMd5 }: StoredPage, newer: string): LeftBase {
  const shorter = Math.min(html.length, newer.length);
  let start = 0;
  while (start < shorter && html[start] === newer[start]) start++;
  let rest = 0;
  while (rest < shorter - start && html.at(-1 - rest) === newer.at(-1 - rest)) rest++;
  return { dataMd5, start, end: newer.length - rest, text: html.slice(start, html.length - rest) };
}

function restore({ dataMd5, start, end, text }: LeftBase, newer: string): StoredPage {
  return { dataMd5, html: newer.slice(0, start) + text + newer.slice(end) };
}

/**
 * @param bases What the body may have been made from.
 * @param key Of a protected note. It is made ahead of its use, since a closing page can't wait for it.
 * @returns Whether there was room for it.
 */
export function leaveUnwrittenBody(
  note: LostNote,
  viewId: string,
  body: NoteBody,
  bases: StoredPage[],
  key?: WrappedKey,
): boolean {
  const { title, type, protected: isProtected } = note;
  const shortened = bases.map((page) => shorten(page, body.html));
  const left: LeftBody = { ...body, title, type, protected: isProtected, bases: shortened };
  const json = JSON.stringify(left);
  if (!key) return LocalStore.set(storageKey(note, viewId), { json });
  const sealed = managedNonce(gcm)(key.bytes).encrypt(new TextEncoder().encode(json));
  return LocalStore.set(storageKey(note, viewId), { wrappedKey: key.wrapped, sealed: bytesToBase64(sealed) });
}

/** For when the view has stored a newer one. */
export function forgetUnwrittenBody(note: NoteKey, viewId: string): void {
  LocalStore.remove(storageKey(note, viewId));
}

const lockName = (viewId: string) => `orv-body-view-${viewId}`;

/** Until the answer is called, or the window ends, only the view itself stores what it has left. */
export function holdUnwrittenBody(viewId: string): Disposer {
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  void navigator.locks.request(lockName(viewId), () => released);
  return release;
}

async function derivePasswordKey(password: string, salt: string): Promise<Uint8Array> {
  const encoder = new TextEncoder();
  const secret = await crypto.subtle.importKey("raw", encoder.encode(password), "PBKDF2", false, ["deriveBits"]);
  const recipe = { name: "PBKDF2", hash: "SHA-256", salt: encoder.encode(salt), iterations: KEY_ROUNDS };
  return new Uint8Array(await crypto.subtle.deriveBits(recipe, secret, 256));
}

/** @throws When the password isn't the one by which it was sealed. */
async function openLeftBody({ certApi }: KbServices, left: LeftText, password: string): Promise<string> {
  if ("json" in left) return left.json;
  const key = await ("salt" in left
    ? derivePasswordKey(password, left.salt)
    : certApi.openKey(left.wrappedKey, password));
  return new TextDecoder().decode(managedNonce(gcm)(key).decrypt(base64ToBytes(left.sealed)));
}

async function storeLeftBody(store: AppStore, note: NoteKey, viewId: string, password?: string): Promise<void> {
  const sealed = LocalStore.get(storageKey(note, viewId));
  if (!sealed || !(password || "json" in sealed)) return;
  const kb = getNoteKbServices(store, note);
  let json: string;
  try {
    json = await openLeftBody(kb, sealed, password ?? "");
  } catch (err) {
    if (err instanceof OrvSdkError) {
      // It was changed elsewhere, and the next one may open it.
      if (err.code === Code.AuthError) store.setCertPassword(note.kbGuid, null);
      throw err;
    }
    // Out of the way of the next one, and never deleted.
    LocalStore.set(`${KEY_UNREADABLE_BODY}${note.kbGuid}:${note.docGuid}:${Date.now()}`, sealed);
    forgetUnwrittenBody(note, viewId);
    throw err;
  }
  const left = JSON.parse(json) as LeftBody;
  const { title = "", type = "", protected: wasProtected = 0, bases = [], ...body } = left;
  const from: LostNote = { kbGuid: note.kbGuid, docGuid: note.docGuid, title, type, protected: wasProtected };
  const pages = bases.map((base) => restore(base, body.html));
  try {
    await saveBody(store, from, body, pages, password);
  } catch (err) {
    if (isFinalRefusal(err)) await keepUnsentBody(store, from, body, password);
    else {
      // The note was protected in the last moments of the page that left this.
      const stored = await kb.docApi.getDoc(note.docGuid, "local");
      if (stored.protected && !password) leaveUnwrittenBody(stored, viewId, body, pages, await kb.certApi.createKey());
      throw err;
    }
  }
  forgetUnwrittenBody(note, viewId);
}

/** Stores what was left of this note, if anything. After a failure it stays for the next try. */
export async function storeUnwrittenBody(store: AppStore, note: NoteKey, password?: string): Promise<void> {
  const isOfNote = ({ docGuid }: NoteKey) => docGuid === note.docGuid;
  if (!listUnwrittenBodies().some(isOfNote)) return;
  await navigator.locks.request(storageKey(note), async () => {
    for (const { viewId } of listUnwrittenBodies().filter(isOfNote)) {
      await navigator.locks.request(
        lockName(viewId),
        { ifAvailable: true },
        (lock) => lock && storeLeftBody(store, note, viewId, password),
      );
    }
    // No view may follow that locks it again.
    if (password) await lockUnlessShown(store, note);
  });
}

interface UnwrittenBody extends NoteKey {
  viewId: string;
  isSealed: boolean;
}

export function listUnwrittenBodies(): UnwrittenBody[] {
  return Object.keys(localStorage)
    .filter((key) => key.startsWith(KEY_UNWRITTEN_BODY))
    .map((key) => {
      const [kbGuid = "", docGuid = "", viewId = ""] = key.slice(KEY_UNWRITTEN_BODY.length).split(":");
      const left = LocalStore.get(storageKey({ kbGuid, docGuid }, viewId));
      return { kbGuid, docGuid, viewId, isSealed: left !== null && !("json" in left) };
    });
}
