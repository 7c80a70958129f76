import type { DocEntity } from "./DocEntity.ts";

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
  // These two describe this device, whatever another one sent along.
  record.collaborationStatus = stored?.collaborationStatus ?? "normal";
  record.params = stored?.params ?? {};
  record.status = "serverDataModified";
  if (!stored) return { record, bodyOutdated: false, coverOutdated: false };

  // A slow answer that a newer one has overtaken.
  if (server.version < stored.version) return { bodyOutdated: false, coverOutdated: false };

  const coverOutdated = stored.coverImage !== server.coverImage;
  const bodyDiffers = stored.dataMd5 !== server.dataMd5;
  // A rename that is still to be sent keeps its record, but not a page that the next save would upload over a newer one.
  if (stored.localModified)
    return { bodyOutdated: bodyDiffers && stored.status === "localInfoModified", coverOutdated };
  if (bodyDiffers) return { record, bodyOutdated: true, coverOutdated };

  record.status = stored.status;
  record.updateAbstract(stored.abstractText);
  return { record, bodyOutdated: false, coverOutdated };
}

/** The record to store together with a body that was downloaded with the record `server`. */
export function mergeDownloadedDoc(stored: DocEntity | undefined, server: DocEntity): DocEntity {
  if (stored && (stored.localModified || stored.version > server.version)) {
    const record = stored.clone();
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
