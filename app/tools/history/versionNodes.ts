import type { DocEntity, VersionEntity } from "../../../sdk/index.ts";

/** One entry of the list of versions. */
export interface VersionNode {
  /** A group may list its own last version again as a minor one, so the number alone would not tell them apart. */
  id: string;
  record: VersionEntity;
  /** It stands for the note as it is now. */
  isCurrent: boolean;
  /** What its changes are marked against: for a group the state before the whole group. */
  older: VersionEntity | undefined;
  children: VersionNode[];
}

/** @param versions Newest first, as are their minor versions. */
export function toVersionNodes(versions: readonly VersionEntity[]): VersionNode[] {
  return versions.map((record, index) => {
    const older = versions[index + 1];
    const minors = record.minorVersions ?? [];
    const children = minors.map((minor, place) => ({
      id: `child/${minor.version}`,
      record: minor,
      isCurrent: index === 0 && minor.version === record.version,
      older: minors[place + 1] ?? older,
      children: [],
    }));
    const id = `${minors.length > 0 ? "root" : "child"}/${record.version}`;
    return { id, record, isCurrent: index === 0, older, children };
  });
}

/** An encrypted version would take all that is readable out of the history of a note that isn't. */
export function needsEncryption({ isCurrent, record }: VersionNode, note: Pick<DocEntity, "protected">): boolean {
  return !isCurrent && record.encryption !== 0 && !note.protected;
}
