/** A template in the form that the editor's template chooser takes. */
export interface TemplateItem {
  docId: string;
  name: string;
  /** The chooser asks for one but never reads it. */
  token: string;
  thumbnailUrl: string;
  isStarred: boolean;
  /** In ms since 1970; absent when the user has never used it. */
  lastUsedDate?: number;
  version: number;
}

/** Starred templates first, newest version first; then the others by their last use; then the unused ones. */
export function compareTemplateItems(a: TemplateItem, b: TemplateItem): number {
  if (a.isStarred !== b.isStarred) return a.isStarred ? -1 : 1;
  const byUse = a.isStarred ? 0 : (b.lastUsedDate ?? 0) - (a.lastUsedDate ?? 0);
  return byUse || b.version - a.version;
}
