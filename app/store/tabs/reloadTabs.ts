import { isEqual } from "es-toolkit";
import { Logger } from "../../../base/index.ts";
import { DeletedEntity, type DocEntity, OrvSdkError, type UserServices } from "../../../sdk/index.ts";
import { formatText } from "../../texts/intl.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { extractNoteTitle } from "../notes/noteKinds.ts";
import type { TabList } from "./tabList.ts";

/** The record as the trash will list it. Its page can only be read. */
function asDeleted(note: DocEntity): DocEntity {
  const { kbGuid, docGuid: deletedGuid } = note;
  const deletedInfo = DeletedEntity.fromPlain({
    kbGuid,
    deletedGuid,
    type: "document",
    content: "",
    operatorGuid: "",
    created: Date.now(),
  });
  return Object.assign(note.clone(), { deletedInfo });
}

function isDeletion(err: unknown): boolean {
  const { Code, ServerCode } = OrvSdkError;
  return err instanceof OrvSdkError && err.code === (err.server ? ServerCode.NotExistError : Code.NotFound);
}

/** The record of a note on show; the trash's when it was deleted. Nothing while that can't be told. */
export async function reloadNote(user: UserServices, note: DocEntity): Promise<DocEntity | undefined> {
  const { title, kbGuid, docGuid } = note;
  try {
    const kb = await user.kbApi.getKb(kbGuid);
    OrvSdkError.assert(kb, `no kb: ${kbGuid}`);
    const { docApi } = user.getKbService(kb);
    // A note in the trash has no local record until it is restored.
    return await (note.deletedInfo ? docApi.getDoc(docGuid, "local") : docApi.getUndeletedDoc(docGuid));
  } catch (err) {
    if (note.deletedInfo) return undefined;
    if (isDeletion(err)) return asDeleted(note);
    Logger.error(`Failed to get note, title: ${title}, kbGuid: ${kbGuid}, docGuid: ${docGuid}`, { err });
    return undefined;
  }
}

/**
 * For a note on show that somebody has deleted elsewhere: its page looks as before. No trash has one that was never sent,
 * and whose text went to another note.
 */
export function warnIfTrashed(shown: DocEntity, record: DocEntity | undefined): void {
  if (shown.deletedInfo || !record?.deletedInfo || !shown.version) return;
  void toast.warn(formatText("message.noteTrashed", { title: extractNoteTitle(shown) }));
}

/** The stored records of the tabs' notes, by guid. One that cannot be read is missing. */
export async function reloadAllTabNotes(user: UserServices, tabs: TabList): Promise<Map<string, DocEntity>> {
  const notes = tabs.flatMap(({ note, readyClose }) =>
    note && !readyClose && note.type !== "collaboration/template" ? [note] : [],
  );
  const records = await Promise.all(notes.map((note) => reloadNote(user, note)));
  return new Map(records.flatMap((record) => (record ? [[record.docGuid, record]] : [])));
}

/** Null when every tab has its record already: most syncs then draw nothing. */
export function updateAllTabs(tabs: TabList, records: ReadonlyMap<string, DocEntity>): TabList | null {
  const updated = tabs.map((tab) => {
    const record = tab.note && records.get(tab.note.docGuid);
    if (!tab.note || !record) return tab;
    return isEqual(record, tab.note) ? tab : { ...tab, note: record };
  });
  return updated.some((tab, index) => tab !== tabs[index]) ? updated : null;
}
