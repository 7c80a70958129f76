import { createContext, useContext } from "react";
import { assert } from "../../../commons/index.ts";
import type { KbMemberEntity } from "../../../sdk/index.ts";

export const CommentMembersContext = createContext<readonly KbMemberEntity[] | undefined>(undefined);

/** Whom "@" offers inside a comment dialog. */
export function useCommentMembers(): readonly KbMemberEntity[] {
  const members = useContext(CommentMembersContext);
  assert(members, "a comment editor outside a comment dialog");
  return members;
}
