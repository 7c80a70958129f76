/** Which document an editor opens, and as whom. */
export interface EditorAuth {
  /** Guid of the knowledge base. */
  appId: string;
  /** Guid of the note. */
  docId: string;
  userId: string;
  /** "w" may write. Anything else only reads, and "r" may not comment either. */
  permission: string;
  /** For the editing service. When empty, the host's `onReauth` is asked for one. */
  token: string;
  displayName: string;
  avatarUrl?: string;
  /** Passed to the editing service untouched. */
  userData?: unknown;
}
