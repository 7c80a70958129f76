// A closing page can finish no write to the database. It leaves the note's body here, and another window or the next
// start stores it. That of a protected note is left encrypted, and waits until the note is unlocked again.
import { gcm } from "@noble/ciphers/aes.js";
import { managedNonce } from "@noble/ciphers/utils.js";
import { base64ToBytes, bytesToBase64 } from "../../../base/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { KEY_UNWRITTEN_BODY, LocalStore } from "../../store/localStore.ts";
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

/** Made ahead of its use, since a closing page can't wait for it. */
export interface BodyKey {
  salt: string;
  bytes: Uint8Array;
}

function storageKey({ kbGuid, docGuid }: NoteKey) {
  return `${KEY_UNWRITTEN_BODY}${kbGuid}:${docGuid}` as const;
}

export async function deriveBodyKey(password: string, salt: string = crypto.randomUUID()): Promise<BodyKey> {
  const encoder = new TextEncoder();
  const secret = await crypto.subtle.importKey("raw", encoder.encode(password), "PBKDF2", false, ["deriveBits"]);
  const recipe = { name: "PBKDF2", hash: "SHA-256", salt: encoder.encode(salt), iterations: KEY_ROUNDS };
  return { salt, bytes: new Uint8Array(await crypto.subtle.deriveBits(recipe, secret, 256)) };
}

/** With what is needed of the record, which may be gone when the body is stored. */
type LeftBody = NoteBody & Partial<LostNote>;

export function leaveUnwrittenBody(note: LostNote, body: NoteBody, key?: BodyKey): void {
  const { title, type, protected: isProtected } = note;
  const json = JSON.stringify({ ...body, title, type, protected: isProtected } satisfies LeftBody);
  if (!key) return LocalStore.set(storageKey(note), { json });
  const sealed = managedNonce(gcm)(key.bytes).encrypt(new TextEncoder().encode(json));
  LocalStore.set(storageKey(note), { salt: key.salt, sealed: bytesToBase64(sealed) });
}

/** For when a newer body has been stored. */
export function forgetUnwrittenBody(note: NoteKey): void {
  LocalStore.remove(storageKey(note));
}

async function readLeftJson(note: NoteKey, password: string | undefined): Promise<string | undefined> {
  const left = LocalStore.get(storageKey(note));
  if (!left || "json" in left) return left?.json;
  if (!password) return undefined;
  const { bytes } = await deriveBodyKey(password, left.salt);
  return new TextDecoder().decode(managedNonce(gcm)(bytes).decrypt(base64ToBytes(left.sealed)));
}

/** Stores what was left of this note, if anything. After a failure it stays for the next try. */
export async function storeUnwrittenBody(store: AppStore, note: NoteKey, password?: string): Promise<void> {
  if (!LocalStore.get(storageKey(note))) return;
  await navigator.locks.request(storageKey(note), async () => {
    const json = await readLeftJson(note, password);
    if (!json) return;
    const { title = "", type = "", protected: isProtected = 0, ...body } = JSON.parse(json) as LeftBody;
    const { html, text, resourceNames } = body;
    try {
      await getNoteKbServices(store, note).docApi.saveHtml(note.docGuid, html, text, resourceNames, { password });
    } catch (err) {
      if (!isFinalRefusal(err)) throw err;
      await keepUnsentBody(store, { ...note, title, type, protected: isProtected }, body, password);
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
