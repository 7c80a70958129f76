/** A note is uploaded at every pause in typing, so that one sitting leaves many versions. */
export const SITTING_MS = 10 * 60_000;

interface Version {
  /** The time of writing. */
  version: number;
  editorGuid: string;
  encryption: number;
}

/**
 * Nests the versions that one person wrote in one sitting under the last of them. The present state stands alone, so
 * that the one before it is always in sight. Both lists are newest first.
 */
export function groupVersions<Each extends Version>(versions: readonly Each[]): (Each & { minorVersions?: Each[] })[] {
  const heads: (Each & { minorVersions?: Each[] })[] = [];
  for (const each of versions) {
    const head = heads.length > 1 ? heads.at(-1) : undefined;
    const isSameWriter = head?.editorGuid === each.editorGuid && head.encryption === each.encryption;
    if (isSameWriter && head.version - each.version < SITTING_MS) (head.minorVersions ??= []).push(each);
    else heads.push({ ...each });
  }
  return heads;
}
