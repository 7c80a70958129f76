import { useCallback, useEffect, useState } from "react";
import { MemberEntity, type MemberPermission } from "../../../sdk/index.ts";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";

export interface Collaborators {
  /** Nothing until they are read. */
  members: MemberEntity[] | undefined;
  /** Why they could not be read. */
  failure: string;
  reload: () => void;
  setPermission: (memberIds: string[], permission: MemberPermission) => Promise<void>;
  remove: (memberIds: string[]) => Promise<void>;
}

/** The collaborators of the page's note. The list follows each change that the server has taken. */
export function useCollaborators(): Collaborators {
  const { docGuid } = useCurrentNote();
  const { shareApi } = useNoteKbServices();
  const [members, setMembers] = useState<MemberEntity[]>();
  const [failure, setFailure] = useState("");

  const reload = useCallback(() => {
    const reading = shareApi.getMembers(docGuid).then(setMembers);
    reading.catch((err: unknown) => setFailure(describeFailure(err)));
    toastOnError(reading, "error.getNoteMembers");
  }, [shareApi, docGuid]);
  useEffect(reload, [reload]);

  return {
    members,
    failure,
    reload,
    async setPermission(memberIds, permission) {
      await shareApi.updateMembers(docGuid, memberIds, permission);
      const change = (member: MemberEntity) =>
        memberIds.includes(member.memberId) ? MemberEntity.fromPlain({ ...member.toPlain(), permission }) : member;
      setMembers((before) => before?.map(change));
    },
    async remove(memberIds) {
      await shareApi.deleteMembers(docGuid, memberIds);
      setMembers((before) => before?.filter(({ memberId }) => !memberIds.includes(memberId)));
    },
  };
}
