import { styled } from "@mui/material/styles";
import { AtSign } from "lucide-react";
import { useRef, useState } from "react";
import { PanelIconButton } from "../../editorext/toolbarKit/panelParts.tsx";
import { useCurrentNote } from "../../notes/NoteContext.ts";
import { useNoteKbServices } from "../../notes/useNoteKbServices.ts";
import { useText } from "../../store/i18n/useText.ts";
import { keepFocus } from "../../uikit/controls/keepFocus.ts";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { CommentEditor, type CommentEditorHandle } from "./CommentEditor.tsx";
import { useCommentMembers } from "./useCommentMembers.ts";

const Buttons = styled("div")({ display: "flex", justifyContent: "end", alignItems: "center", gap: 8, marginTop: 8 });

interface CommentFormProps {
  /** The comment that is answered. */
  parentSN?: number;
  onSent: () => void;
  onCancel?: () => void;
}

/** Writes a comment or a reply. What could not be sent stays in the editor. */
export function CommentForm({ parentSN, onSent, onCancel }: CommentFormProps) {
  const text = useText();
  const { kbGuid, docGuid } = useCurrentNote();
  const { docApi } = useNoteKbServices();
  const members = useCommentMembers();
  const editor = useRef<CommentEditorHandle>(null);
  const [pending, setPending] = useState("");
  const [isSending, setSending] = useState(false);
  const body = pending.trim();

  const send = async () => {
    setSending(true);
    await docApi.addComment(kbGuid, docGuid, body, parentSN ?? null).finally(() => setSending(false));
    editor.current?.clear();
    setPending("");
    onSent();
  };

  return (
    <div>
      <CommentEditor ref={editor} onChange={setPending} onBlur={body ? undefined : onCancel} />
      <Buttons onMouseDown={keepFocus}>
        {members.length > 0 && (
          <PanelIconButton labelId="note.mention" onClick={() => editor.current?.insertMention()}>
            <AtSign />
          </PanelIconButton>
        )}
        {onCancel && <TextButton onClick={onCancel}>{text("button.cancel")}</TextButton>}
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
