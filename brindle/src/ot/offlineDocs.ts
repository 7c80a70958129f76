// The offline copies without an editor. `owner` is what an editor has as its option `offlineOwner`.
import { createEmptyDocWithTitle, type DocData } from "../../../commons/index.ts";
import { AccessDeniedError } from "../interface/errors.ts";
import type { ReAuthFunc } from "./AuthConnection.ts";
import { DocLock } from "./offline/DocLock.ts";
import { giveUpCopy } from "./offline/giveUpCopy.ts";
import { decodeDocData, OfflineDb, toCopyId } from "./offline/OfflineDb.ts";
import { OfflineConnection } from "./OfflineConnection.ts";
import { browserHost } from "./PageHost.ts";

async function withOfflineDb<Result>(task: (db: OfflineDb) => Promise<Result>): Promise<Result> {
  const db = new OfflineDb();
  try {
    return await task(db);
  } finally {
    db.destroy();
  }
}

/** Stores a new note on this device; the first merge creates it on the service. Rejects when it exists already. */
export function newOfflineDoc(
  appId: string,
  docId: string,
  data: DocData = createEmptyDocWithTitle(),
  owner?: string,
): Promise<void> {
  const dbId = toCopyId(appId, docId, owner);
  return new DocLock(dbId, browserHost.locks).run(() => withOfflineDb((db) => db.createDoc(dbId, data)));
}

/** The note as this device has it, unconfirmed edits included. */
export async function getOfflineDocData(appId: string, docId: string, owner?: string): Promise<DocData | undefined> {
  const row = await withOfflineDb(
    async (db) => (await db.getDoc(toCopyId(appId, docId, owner))) ?? db.getDoc(toCopyId(appId, docId)),
  );
  return (row && decodeDocData(row.data)) ?? undefined;
}

/** What a note's writer saw when the note went on without their words. No note has it yet. */
export interface SetAsideDoc {
  appId: string;
  /** Of the note that is to be made for it. */
  docId: string;
  data: DocData;
  /** The note that it was written in. */
  from: { appId: string; docId: string };
}

export async function getSetAsideDocs(owner?: string): Promise<SetAsideDoc[]> {
  const rows = await withOfflineDb((db) => db.getSetAside());
  return rows.flatMap(({ id, data, setAside }) => {
    const [appId = "", docId = "", ownerOfCopy] = id.split(":");
    const [fromAppId = "", fromDocId = ""] = setAside?.from.split(":") ?? [];
    const doc = ownerOfCopy === owner ? decodeDocData(data) : null;
    return doc ? { appId, docId, data: doc, from: { appId: fromAppId, docId: fromDocId } } : [];
  });
}

/** For when a note has been made for it, perhaps in another knowledge base and with another title. */
export function releaseSetAsideDoc(
  { appId, docId }: SetAsideDoc,
  newAppId: string,
  data: DocData,
  owner?: string,
): Promise<void> {
  return withOfflineDb((db) =>
    db.releaseSetAside(toCopyId(appId, docId, owner), toCopyId(newAppId, docId, owner), data),
  );
}

/** For when its writer has taken what they need, where no note can be made for it. */
export function dropSetAsideDoc({ appId, docId }: SetAsideDoc, owner?: string): Promise<void> {
  return withOfflineDb((db) => db.dropSetAside(toCopyId(appId, docId, owner)));
}

/** For a note that the user can never open again. */
export function giveUpOfflineDoc(appId: string, docId: string, owner?: string): Promise<void> {
  return withOfflineDb((db) => giveUpCopy(toCopyId(appId, docId, owner), browserHost, db));
}

/**
 * Merges a note's offline copy with the service without an editor. With `upload` it is done when the service has
 * confirmed every local edit, without it when the merged copy is stored. Gives false when the time runs out first.
 *
 * @param serverUrl The knowledge server's address, beginning with "http:" or "https:".
 * @param reAuthFunc Asked when the sync worker has no token for the note. An `AccessDeniedError` of its own ends the call.
 */
export async function syncOfflineDoc(
  serverUrl: string,
  appId: string,
  docId: string,
  upload: boolean,
  timeoutMs = 20_000,
  reAuthFunc?: ReAuthFunc,
  owner?: string,
): Promise<boolean> {
  const url = `${serverUrl.replace(/^http/, "ws")}/editor/${appId}/${docId}`;
  let finish: (isDone: boolean) => void = () => {};
  const finished = new Promise<boolean>((resolve) => (finish = resolve));
  const reAuth = async (ask: ReAuthFunc) => {
    try {
      return await ask();
    } catch (error) {
      if (error instanceof AccessDeniedError) finish(false);
      throw error;
    }
  };
  const connection = new OfflineConnection(url, reAuthFunc && (() => reAuth(reAuthFunc)), browserHost, owner);
  connection.init({ appId, docId, userId: "", permission: "r", token: "", displayName: "", avatarUrl: "" });
  const doc = connection.get(appId, docId);
  const timer = setTimeout(finish, timeoutMs, false);
  doc.on(upload ? "nothing pending" : "local doc updated", () => finish(true));
  // Whoever wants to open the document meanwhile would wait for its lock.
  if (!upload) doc.on("not stored", () => finish(false));
  const isDone = await finished;
  clearTimeout(timer);
  const ending = connection.end(true);
  // After a time-out the last edits get a while longer to be confirmed, which the caller need not wait for.
  if (isDone) await ending;
  return isDone;
}
