import type { DocEntity } from "./DocEntity.ts";

const DAY_MS = 86_400_000;

/** How old a note's body may be to belong on the device, by offline setting. "title" keeps none. */
const MAX_AGE_MS = new Map([
  ["oneDay", DAY_MS],
  ["oneWeek", 7 * DAY_MS],
  ["oneMonth", 30 * DAY_MS],
  ["threeMonth", 90 * DAY_MS],
  ["all", Infinity],
]);

export function shouldDownloadData(doc: DocEntity, syncSetting: string): boolean {
  const maxAgeMs = MAX_AGE_MS.get(syncSetting);
  return doc.isCollaboration || (maxAgeMs !== undefined && Date.now() - doc.dataModified < maxAgeMs);
}

export interface OfflineDocs {
  /** The notes whose bodies belong on the device. */
  shouldDownloadDocs: DocEntity[];
  needDownloadDocs: DocEntity[];
  downloadedDocs: DocEntity[];
}

export function selectOfflineDocs(docs: DocEntity[], syncSetting: string): OfflineDocs {
  const selected = docs.filter((doc) => shouldDownloadData(doc, syncSetting));
  return {
    shouldDownloadDocs: selected,
    needDownloadDocs: selected.filter((doc) => doc.status === "serverDataModified"),
    downloadedDocs: selected.filter((doc) => doc.status !== "serverDataModified"),
  };
}
