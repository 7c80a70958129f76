import { styled } from "@mui/material/styles";
import { AtSign } from "lucide-react";
import { useRef, useState } from "react";
import type { DocData } from "../../../commons/index.ts";
import { PanelIconButton } from "../../editorext/toolbarKit/panelParts.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { keepFocus } from "../../uikit/controls/keepFocus.ts";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { commentDrafts } from "./commentDrafts.ts";
import { CommentEditor, type CommentEditorHandle } from "./CommentEditor.tsx";
import { useCommentMembers } from "./useCommentMembers.ts";

const Buttons = styled("div")({ display: "flex", justifyContent: "end", alignItems: "center", gap: 8, marginTop: 8 });

interface CommentFormProps {
  /** The comment that is answered. */
  parentSN?: number;
  onSent: () => void;
  onCancel?: () => void;
}

/** Writes a comment or a reply. What could not be sent stays in the editor, and is there again after a closing. */
export function CommentForm({ parentSN, onSent, onCancel }: CommentFormProps) {
  const text = useText();
  const { kbGuid, docGuid } = useCurrentNote();
  const { docApi } = useNoteKbServices();
  const members = useCommentMembers();
  const editor = useRef<CommentEditorHandle>(null);
  const { userGuid } = useAppStore().requireUser().account;
  const draftKey = `${userGuid}:${docGuid}:${parentSN ?? ""}`;
  const [draft] = useState(() => commentDrafts.get(draftKey));
  const [pending, setPending] = useState(draft?.markdown ?? "");
  const [isSending, setSending] = useState(false);
  const body = pending.trim();

  const handleChange = (markdown: string, doc: DocData) => {
    setPending(markdown);
    if (markdown.trim()) commentDrafts.set(draftKey, { markdown, doc });
    else commentDrafts.delete(draftKey);
  };
  const cancel = () => {
    commentDrafts.delete(draftKey);
    onCancel?.();
  };
  const send = async () => {
    const written = editor.current?.read() ?? body;
    setSending(true);
    await docApi.addComment(kbGuid, docGuid, written, parentSN ?? null).finally(() => setSending(false));
    commentDrafts.delete(draftKey);
    editor.current?.clear();
    setPending("");
    onSent();
  };

  return (
    <div>
      <CommentEditor ref={editor} draft={draft?.doc} onChange={handleChange} onBlur={body ? undefined : onCancel} />
      <Buttons onMouseDown={keepFocus}>
        {members.length > 0 && (
          <PanelIconButton labelId="note.mention" onClick={() => editor.current?.insertMention()}>
            <AtSign />
          </PanelIconButton>
        )}
        {onCancel && <TextButton onClick={cancel}>{text("button.cancel")}</TextButton>}
        <NormalButton
          variant="contained"
          color="primary"
          disabled={!body}
          loading={isSending}
          onClick={() => toastOnError(send())}
        >
          {text("button.send")}
        </NormalButton>
      </Buttons>
    </div>
  );
}
