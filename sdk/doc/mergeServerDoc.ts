import { pick } from "es-toolkit";
import { type DocEntity, INFO_FIELDS, mergeTags } from "./DocEntity.ts";

/** What a record from the server means for the local store. */
export interface DocMerge {
  /** The record to store; absent when the stored one stays. */
  record?: DocEntity;
  /** The stored page and package are outdated and must go, so that reading has to download. */
  bodyOutdated: boolean;
  coverOutdated: boolean;
}

/** Decides between a stored note and the server's record of it. Neither argument is changed. */
export function mergeServerDoc(stored: DocEntity | undefined, server: DocEntity): DocMerge {
  const record = server.clone();
  // These describe this device, whatever another one sent along.
  record.collaborationStatus = stored?.collaborationStatus ?? "normal";
  record.params = stored?.params ?? {};
  record.changedFields = record.tagsBefore = undefined;
  // They belong to a search.
  record.highlight = undefined;
  record.status = "serverDataModified";
  if (!stored) return { record, bodyOutdated: false, coverOutdated: false };

  // A slow answer that a newer one has overtaken.
  if (server.version < stored.version) return { bodyOutdated: false, coverOutdated: false };

  if (lacksText(server, stored)) {
    const changedFields = stored.normal ? [] : stored.changedFields;
    const unsent = { status: "localDataModified", basedOn: [], changedFields } as const;
    return mergeServerDoc(Object.assign(stored.clone(), unsent), server);
  }

  const coverOutdated = stored.coverImage !== server.coverImage;
  const bodyDiffers = stored.dataMd5 !== server.dataMd5;
  // An unsent rename keeps its title, but not a page that the next save would upload over a newer one.
  if (stored.localModified) {
    const bodyOutdated = bodyDiffers && stored.status === "localInfoModified";
    const unsent = withServerInfo(stored, server);
    if (bodyOutdated) {
      Object.assign(unsent, pick(server, ["dataMd5", "protected"]));
      unsent.updateAbstract(stored.abstractText);
    }
    return { record: unsent, bodyOutdated, coverOutdated };
  }
  // What was typed here last may have yet to get there.
  const hasNewerText = record.collaborationStatus === "localDataModified";
  if (hasNewerText) record.dataModified = Math.max(stored.dataModified, server.dataModified);
  if (hasNewerText || !bodyDiffers) record.updateAbstract(stored.abstractText ?? server.abstractText);
  if (!bodyDiffers) record.status = stored.status;
  return { record, bodyOutdated: bodyDiffers, coverOutdated };
}

/** Whether the server was put back to a backup, and others have gone on there without the text that is stored here. */
function lacksText(server: DocEntity, { status, mayBeLost, version, dataMd5 }: DocEntity): boolean {
  const hasText = status === "normal" || status === "localInfoModified";
  return hasText && mayBeLost && server.dataMd5 !== dataMd5 && (server.restoredVersion ?? 0) < version;
}

/** An unsent record, with the server's values in all fields that weren't changed here. */
function withServerInfo(stored: DocEntity, server: DocEntity): DocEntity {
  const record = stored.clone();
  record.keepKind(server);
  const { changedFields } = record;
  const unchanged = changedFields ? INFO_FIELDS.filter((name) => !changedFields.includes(name)) : [];
  Object.assign(record, pick(server, [...unchanged, "version", "coverImage"]));
  if (stored.tagsBefore !== undefined) {
    record.tags = mergeTags(stored.tagsBefore, stored.tags, server.tags);
    record.tagsBefore = server.tags;
  }
  return record;
}

/** The record to store together with a body that was downloaded with the record `server`. */
export function mergeDownloadedDoc(stored: DocEntity | undefined, server: DocEntity): DocEntity {
  if (stored && (stored.localModified || stored.version > server.version)) {
    const record = stored.clone();
    // After a return to a backup, the server's body must not pass for the one that it has lost.
    if (stored.dataMd5 !== server.dataMd5) record.version = Math.min(stored.version, server.version);
    record.dataMd5 = server.dataMd5;
    record.protected = server.protected;
    record.updateAbstract(stored.abstractText);
    if (!stored.localModified) record.status = "normal";
    return record;
  }
  const record = server.clone();
  record.status = "normal";
  record.updateAbstract(server.abstractText ?? stored?.abstractText);
  return record;
}
