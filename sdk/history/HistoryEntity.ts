/** One version of a note, as the server lists it. */
export interface VersionEntity {
  version: number;
  /** Who wrote it, and with which client. */
  editorGuid: string;
  clientType: string;
  clientVersion: string;
  objGuid: string;
  objType: string;
  /** Not 0 when this version is encrypted. */
  encryption: number;
  authors?: { userId: string; displayName: string }[];
  /** The steps that led to it, newest first. */
  minorVersions?: VersionEntity[];
}

/** The versions of one object of a note; for the note's own history that object is the note. */
export interface HistoryEntity {
  kbGuid: string;
  docGuid: string;
  objGuid: string;
  objTitle: string;
  objType: string;
  encryption: number;
  /** Newest first; the first stands for the note as it is now. */
  versionInfos: VersionEntity[];
}

export interface VersionData {
  html: string;
}

/** Turns a version, in place, into the marker that asks for the note as it is now. */
export function currentVersion(version: VersionEntity): VersionEntity {
  return Object.assign(version, { clientType: "", clientVersion: "", editorGuid: "", version: 0 });
}
