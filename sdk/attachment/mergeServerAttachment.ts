import type { AttachmentEntity } from "./AttachmentEntity.ts";

interface AttachmentMerge {
  /** The record to store; absent when the stored one stays. */
  record?: AttachmentEntity;
  /** The stored package is outdated and must go, so that reading has to download. */
  packageOutdated: boolean;
}

/** Decides between a stored attachment and the server's record of it. Neither argument is changed. */
export function mergeServerAttachment(stored: AttachmentEntity | undefined, server: AttachmentEntity): AttachmentMerge {
  if (stored && (stored.localModified || server.version < stored.version)) return { packageOutdated: false };
  const record = server.clone();
  const sameData = stored?.dataMd5 === server.dataMd5;
  record.status = sameData ? stored.status : "serverDataModified";
  return { record, packageOutdated: stored !== undefined && !sameData };
}
