// A closing page can finish no write to the database. It leaves the note's body here, and another window or the next
// start stores it. That of a protected note is left encrypted, and waits until the note is unlocked again.
import { gcm } from "@noble/ciphers/aes.js";
import { managedNonce } from "@noble/ciphers/utils.js";
import { base64ToBytes, bytesToBase64 } from "../../../base/index.ts";
import type { KbServices, WrappedKey } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { KEY_UNREADABLE_BODY, KEY_UNWRITTEN_BODY, type LeftText, LocalStore } from "../../store/localStore.ts";
import type { NoteKey } from "../editor/noteUpdates.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { isFinalRefusal, keepUnsentBody, type LostNote } from "../unsent/keepUnsentBody.ts";

const KEY_ROUNDS = 200_000;

/** What is stored of a note that is not collaborative. */
export interface NoteBody {
  html: string;
  /** The source of the abstract. */
  text: string;
  resourceNames: string[];
}

function storageKey({ kbGuid, docGuid }: NoteKey) {
  return `${KEY_UNWRITTEN_BODY}${kbGuid}:${docGuid}` as const;
}

/** With what is needed of the record, which may be gone when the body is stored. */
type LeftBody = NoteBody & Partial<LostNote>;

/** @param key Of a protected note. It is made ahead of its use, since a closing page can't wait for it. */
export function leaveUnwrittenBody(note: LostNote, body: NoteBody, key?: WrappedKey): void {
  const { title, type, protected: isProtected } = note;
  const json = JSON.stringify({ ...body, title, type, protected: isProtected } satisfies LeftBody);
  if (!key) return LocalStore.set(storageKey(note), { json });
  const sealed = managedNonce(gcm)(key.bytes).encrypt(new TextEncoder().encode(json));
  LocalStore.set(storageKey(note), { wrappedKey: key.wrapped, sealed: bytesToBase64(sealed) });
}

/** For when a newer body has been stored. */
export function forgetUnwrittenBody(note: NoteKey): void {
  LocalStore.remove(storageKey(note));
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

/** Stores what was left of this note, if anything. After a failure it stays for the next try. */
export async function storeUnwrittenBody(store: AppStore, note: NoteKey, password?: string): Promise<void> {
  const key = storageKey(note);
  if (!LocalStore.get(key)) return;
  await navigator.locks.request(key, async () => {
    const left = LocalStore.get(key);
    if (!left || !(password || "json" in left)) return;
    const kb = getNoteKbServices(store, note);
    let json: string;
    try {
      json = await openLeftBody(kb, left, password ?? "");
    } catch (err) {
      // Out of the way of the next one, and never deleted.
      LocalStore.set(`${KEY_UNREADABLE_BODY}${note.kbGuid}:${note.docGuid}:${Date.now()}`, left);
      forgetUnwrittenBody(note);
      throw err;
    }
    const { title = "", type = "", protected: wasProtected = 0, ...body } = JSON.parse(json) as LeftBody;
    const { html, text, resourceNames } = body;
    try {
      await kb.docApi.saveHtml(note.docGuid, html, text, resourceNames, { password });
    } catch (err) {
      if (isFinalRefusal(err))
        await keepUnsentBody(store, { ...note, title, type, protected: wasProtected }, body, password);
      else {
        // The note was protected in the last moments of the page that left this.
        const stored = await kb.docApi.getDoc(note.docGuid, "local");
        if (stored.protected && !password) leaveUnwrittenBody(stored, body, await kb.certApi.createKey());
        throw err;
      }
    }
    forgetUnwrittenBody(note);
  });
}

export function listUnwrittenBodies(): NoteKey[] {
  return Object.keys(localStorage)
    .filter((key) => key.startsWith(KEY_UNWRITTEN_BODY))
    .map((key) => {
      const [kbGuid = "", docGuid = ""] = key.slice(KEY_UNWRITTEN_BODY.length).split(":");
      return { kbGuid, docGuid };
    });
}
