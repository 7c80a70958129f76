import Divider from "@mui/material/Divider";
import { useCallback, useEffect, useState } from "react";
import type { KbMemberEntity, NoteComment } from "../../../sdk/index.ts";
import { PanelTitle } from "../../editorext/toolbarKit/panelParts.tsx";
import { type PanelProps, ToolbarPanel } from "../../editorext/toolbarKit/ToolbarPanel.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { CommentForm } from "./CommentForm.tsx";
import { CommentFrame, CommentItem } from "./CommentItem.tsx";
import { toThreads } from "./toThreads.ts";
import { CommentMembersContext } from "./useCommentMembers.ts";

/** Below the lists and toolbars of the editors in it. */
const Z_INDEX = 1500;

/** The comments of a note that is not co-edited. They are kept on the server, beside the note. */
export function CommentDialog(panel: PanelProps) {
  const text = useText();
  const store = useAppStore();
  const { account } = store.requireUser();
  const { kbGuid, docGuid } = useCurrentNote();
  const { docApi, kbMemberApi } = useNoteKbServices();
  const [comments, setComments] = useState<NoteComment[]>([]);
  const [members, setMembers] = useState<KbMemberEntity[]>([]);

  const read = useCallback(() => toastOnError(docApi.getComments(docGuid).then(setComments)), [docApi, docGuid]);
  useEffect(read, [read]);
  useEffect(() => {
    if (kbGuid !== store.personalKbGuid) logFailure(kbMemberApi.getKbMembers().then(setMembers), "getKbMembers");
  }, [kbGuid, kbMemberApi, store]);

  return (
    <ToolbarPanel {...panel} label={text("toolbar.comment")} width={360} zIndex={Z_INDEX} takesFocus>
      <PanelTitle>{text("web.dialog.comment.title", { count: comments.length })}</PanelTitle>
      <CommentMembersContext value={members}>
        <CommentFrame userGuid={account.userGuid} userName={account.displayName || account.userId}>
          <CommentForm onSent={read} />
        </CommentFrame>
        {comments.length > 0 && <Divider sx={{ margin: "4px 0 16px" }} />}
        {toThreads(comments).flatMap((thread) =>
          thread.map((comment) => (
            <CommentItem key={comment.sn} data={comment} showLine={comment !== thread.at(-1)} onUpdate={read} />
          )),
        )}
      </CommentMembersContext>
    </ToolbarPanel>
  );
}
