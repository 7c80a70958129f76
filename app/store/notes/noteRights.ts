import { type AccountEntity, type DocEntity, GroupUserRole, type KbEntity } from "../../../sdk/index.ts";

type Note = Pick<DocEntity, "owner">;
type Kb = Pick<KbEntity, "canEdit" | "userGroup">;
type Account = Pick<AccountEntity, "userId">;

/** Editors change every note, authors their own. Pass the note's own knowledge base, not the current one. */
export function canEditNote(note: Note, kb: Kb, account: Account): boolean {
  return kb.canEdit || (kb.userGroup === GroupUserRole.AUTHOR && note.owner === account.userId);
}

export function canMoveNotes(notes: readonly Note[], kb: Kb, account: Account): boolean {
  if (kb.canEdit) return true;
  return (
    (kb.userGroup ?? GroupUserRole.NONE) <= GroupUserRole.AUTHOR && notes.every((note) => note.owner === account.userId)
  );
}
