import type { CreateDocParams, DocEntity, KbEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { formatText } from "../../texts/intl.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import { announceUnsentText } from "./announceUnsentText.tsx";

const PERSONAL_FOLDER = "/My Notes/";

/**
 * The knowledge base that the text was written in, if the user may still create notes there, else the personal one. That
 * right may have gone together with the one to write in the note, since the last sync.
 */
async function findHome(store: AppStore, kbGuid: string): Promise<KbEntity | undefined> {
  const isCurrent =
    kbGuid !== store.personalKbGuid &&
    (await store.fetchKbList().then(
      () => true,
      () => false,
    ));
  const kb = isCurrent ? store.kbs?.getKb(kbGuid) : undefined;
  return kb?.canCreate ? kb : store.kbs?.personalKb;
}

/**
 * Makes a note of the user's own from text that the note `from` won't take, and says so.
 * @param create Stores the note, whose text is the caller's business.
 */
export async function keepAsOwnNote(
  store: AppStore,
  from: Pick<DocEntity, "kbGuid"> & { title: string },
  create: (fields: CreateDocParams) => Promise<DocEntity>,
): Promise<DocEntity> {
  const kb = (await findHome(store, from.kbGuid)) ?? getNoteKbServices(store, from).kb;
  const name = extractNoteTitle(from);
  const original = name || formatText("common.untitled");
  const note = await create({
    kbGuid: kb.kbGuid,
    // The ending of a Markdown note's title stays at its end.
    title: formatText("note.unsentText", { title: original }) + from.title.slice(name.length),
    category: kb.personal ? PERSONAL_FOLDER : `/${store.requireUser().account.userId}/`,
    tags: "",
  });
  const open = () => store.tabs.openNote(note, { openInNewTab: true });
  announceUnsentText(store, "kept", { title: original, docGuid: note.docGuid, open });
  return note;
}
