import { GuidTools } from "../core/GuidTools.ts";
import { OrvCrypto } from "../core/OrvCrypto.ts";

export const LOCAL_STATUSES = ["normal", "localInfoModified", "localDataModified", "serverDataModified"] as const;

/**
 * How a record stands to the server's: equal, with fields changed here, with its body changed here, or with a body
 * that is still to be fetched.
 */
export type LocalStatus = (typeof LOCAL_STATUSES)[number];

/** A change mark says nothing about the content. It only differs from every earlier one. */
export function freshMark(): string {
  return OrvCrypto.md5(GuidTools.gen());
}

export function isUnsent(status: LocalStatus): boolean {
  return status === "localInfoModified" || status === "localDataModified";
}

/** An unsent body outranks unsent fields, and both outrank the rest until an upload succeeds. */
export function rankStatus(current: LocalStatus, requested: LocalStatus): LocalStatus {
  return isUnsent(current) && requested !== "localDataModified" ? current : requested;
}

interface Marked {
  infoMd5: string;
  dataMd5: string;
}

/** True when nothing was changed between two readings of a record. */
export function haveSameMarks(a: Marked, b: Marked): boolean {
  return a.infoMd5 === b.infoMd5 && a.dataMd5 === b.dataMd5;
}
