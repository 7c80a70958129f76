import { type DocData, toPlainText } from "../../../commons/index.ts";
import type { SetAsideDoc } from "../../../brindle/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { OfflineDocs } from "../../store/notes/OfflineDocs.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { keepAsOwnNote } from "./keepAsOwnNote.tsx";

function titleOf({ blocks }: DocData): string {
  return toPlainText(blocks[0]?.text ?? []).trim();
}

/** The title of a co-edited note is its first block. */
function withTitle(data: DocData, title: string): DocData {
  const [first, ...rest] = data.blocks;
  return first?.text ? { ...data, blocks: [{ ...first, text: [{ insert: title }] }, ...rest] } : data;
}

async function adopt(store: AppStore, docs: OfflineDocs, text: SetAsideDoc): Promise<void> {
  const from = { kbGuid: text.from.appId, title: titleOf(text.data) };
  await keepAsOwnNote(store, from, async (fields) => {
    const { docApi } = getNoteKbServices(store, fields);
    // A window that was closed before the last step has made the record already.
    const known = await docApi.getDoc(text.docId, "local").catch(() => undefined);
    const note = known ?? (await docApi.createDoc({ ...fields, docGuid: text.docId, type: "collaboration" }));
    await docs.releaseSetAside(text, note, withTitle(text.data, note.title));
    return note;
  });
}

/**
 * Gives each text that the editing service won't take for its note a note of the user's own. The next sync sends it as
 * it does any note that was made here.
 */
export async function adoptUnsentTexts(store: AppStore): Promise<void> {
  const docs = new OfflineDocs(store.requireUser());
  await navigator.locks.request("orv-unsent-texts", async () => {
    for (const text of await docs.readSetAside()) await adopt(store, docs, text);
  });
}
