import type { DocData, DocOp } from "../../../../commons/index.ts";

/** Names one write for ever: the client that first sent it, and that client's running number. */
export interface WriteId {
  src?: string;
  seq?: number;
}

export interface VersionUser {
  userId: string;
  displayName: string;
}

/** One write in the service's history: it led from version `v` to `v + 1`. It has one of `op`, `create` and `del`. */
export interface OpRecord extends WriteId {
  v: number;
  op?: DocOp;
  create?: { type: string; data: DocData };
  del?: true;
  /** What the service has added to a write of ours, so that its words are where others have moved them. */
  fixup?: { op: DocOp }[];
  meta?: { createdBy?: VersionUser };
}

/** The service's document at version `v`; no data when it was never created or has been deleted. */
export interface ServerSnapshot {
  v: number;
  data: DocData | null;
}

/** An entry of a note's version list. */
export interface VersionRecord {
  /** -1 stands for the edits that no version holds yet. */
  version: number;
  tag?: string;
  published?: boolean;
  created?: number;
  /** Anything but "minor" is a major version. */
  type?: string;
  createdBy?: VersionUser;
  authors?: VersionUser[];
  source?: { restore?: number };
  /** Only in a grouped list. */
  minorVersions?: VersionRecord[];
}

export function isSameWrite(a: WriteId | undefined, b: WriteId | undefined): boolean {
  return a?.src !== undefined && a.src === b?.src && a.seq === b.seq;
}
