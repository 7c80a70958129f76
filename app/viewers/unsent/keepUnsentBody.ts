import { type DocEntity, OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { NoteBody } from "../body/saveBody.ts";
import { keepAsOwnNote } from "./keepAsOwnNote.ts";

/** What is needed of a record that may be gone. */
export type LostNote = Pick<DocEntity, "kbGuid" | "docGuid" | "title" | "type" | "protected">;

/** Whether no further save can succeed: the note is gone or of another kind, or the user may no longer write in it. */
export function isFinalRefusal(error: unknown): boolean {
  const { NotFound, Forbidden, Conflict } = OrvSdkError.Code;
  const final: number[] = [NotFound, Forbidden, Conflict];
  return error instanceof OrvSdkError && !error.server && final.includes(error.code);
}

/**
 * Makes a note of the user's own from a body that its note doesn't take any more. That of a protected note is protected
 * again; without a password for that it stays where it is.
 */
export function keepUnsentBody(
  store: AppStore,
  from: LostNote,
  { html, text: plainText, resourceNames, files }: NoteBody,
  password?: string,
): Promise<DocEntity> {
  return keepAsOwnNote(store, from, async (fields) => {
    // Where the note was only closed to this user, its pictures are still here. One that isn't must not hold up the text.
    const read = async (name: string) => {
      const file = files?.get(name);
      if (file) return { name, buffer: await file.arrayBuffer() };
      return getNoteKbServices(store, from).docApi.getResource(from.docGuid, name);
    };
    const found = await Promise.allSettled(resourceNames.map(read));
    const resources = found.flatMap((outcome) => (outcome.status === "fulfilled" ? outcome.value : []));
    const record = { ...fields, type: from.type, html, plainText, resources, mayBeOverfull: true };
    const { docApi } = getNoteKbServices(store, fields);
    if (!from.protected) return docApi.createDoc(record);
    const key = fields.kbGuid === from.kbGuid ? password : store.getCertPassword(fields.kbGuid);
    OrvSdkError.assert(key, "no password to protect the text with");
    return docApi.createProtectedDoc(record, key);
  });
}
