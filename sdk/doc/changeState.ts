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

/**
 * What a body's mark becomes when its note is encrypted or decrypted. By that another device knows that the text is still
 * the one which it had, though it can't read it.
 */
export function markOfSameText(mark: string): string {
  return OrvCrypto.md5(`same text as ${mark}`);
}

/** How often a note may have been encrypted and decrypted while another device was away. */
const MAX_SWITCHES = 10;

/** Whether nobody has written in the body since it had one of the `earlier` marks. */
export function hasSameText(mark: string, earlier: string[]): boolean {
  let marks = earlier;
  for (let switches = 0; switches <= MAX_SWITCHES; switches++) {
    if (marks.includes(mark)) return true;
    marks = marks.map(markOfSameText);
  }
  return false;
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
