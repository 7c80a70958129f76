import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import type { Bytes } from "../core/OrvTools.ts";

/** One object of a note, with its bytes: the page, a resource, a package, the cover. */
export class DataEntity extends entity("DataEntity", {
  kbGuid: z.string(),
  docGuid: z.string(),
  /** The object's name within the note. */
  dataId: z.string(),
  dataType: z.enum(["html", "resource", "document", "cover", "attachment", "templateAbstractImage"]),
  /**
   * "serverDataModified" is a resource whose bytes are still on the server, "localDataModified" a cover to upload and
   * "delete" a cover to delete there.
   */
  status: z.enum(["normal", "serverDataModified", "localDataModified", "delete"]),
  data: z.custom<Bytes>((value) => value instanceof Uint8Array),
}) {}

export type DataType = DataEntity["dataType"];

export interface NoteKey {
  kbGuid: string;
  docGuid: string;
}

/** What the table "data" holds of an object. */
export interface DataRow extends Pick<DataEntity, "kbGuid" | "docGuid" | "dataId" | "dataType" | "status"> {
  /**
   * Renewed with every local change of a cover, so that an upload notices one made meanwhile. Of a body that has gone up, the
   * `dataMd5` that it had.
   */
  mark?: string;
  /** When a resource came that no stored page names yet. What is stored meanwhile must not take it for deleted. */
  newSince?: number;
  /** The key of the object's bytes in the cache. Rows of earlier releases have none. */
  bytes?: string;
}

/** An object on its way into the store. A blob keeps large bytes out of the page's memory. */
export interface NewData extends DataRow {
  data: Bytes | Blob;
}

export function newData(
  { kbGuid, docGuid }: NoteKey,
  dataType: DataType,
  dataId: string,
  data: Bytes | Blob,
  status: DataRow["status"] = "normal",
): NewData {
  return { kbGuid, docGuid, dataId, dataType, status, data };
}

export async function toBytes(data: Bytes | ArrayBuffer | Blob): Promise<Bytes> {
  if (data instanceof Uint8Array) return data;
  return new Uint8Array(data instanceof Blob ? await data.arrayBuffer() : data);
}

export async function toDataEntity({ data, bytes, ...row }: NewData): Promise<DataEntity> {
  return DataEntity.fromRow({ ...row, data: await toBytes(data) });
}
