import Avatar from "@mui/material/Avatar";
import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { type ReactNode, useState } from "react";
import type { NoteComment } from "../../../sdk/index.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { CommentEditor } from "./CommentEditor.tsx";
import { CommentForm } from "./CommentForm.tsx";

const Article = styled("article")(({ theme }) => ({
  position: "relative",
  flex: "none",
  padding: "0 0 8px 32px",
  fontSize: 14,
  "& > header": { display: "flex", alignItems: "center", gap: 8, margin: "0 0 4px -32px", whiteSpace: "nowrap" },
  "& > header > b": { overflow: "hidden", fontWeight: 500, textOverflow: "ellipsis" },
  "& time, & .handle": { color: theme.color.toolbarModalSubTitle, font: "inherit", fontSize: 12 },
  "& .handle": { opacity: theme.isMobile ? 1 : 0, "&:hover": { color: theme.palette.primary.main } },
  "&:hover .handle, & .handle.Mui-focusVisible": { opacity: 1 },
  "&.joined::before": {
    content: '""',
    position: "absolute",
    inset: "26px auto 2px 12px",
    borderLeft: "1px solid #C0D2EB",
  },
}));

interface CommentFrameProps {
  userGuid: string;
  userName: string;
  created?: number;
  /** A line leads on to the next comment of the thread. */
  showLine?: boolean;
  children: ReactNode;
}

export function CommentFrame({ userGuid, userName, created, showLine, children }: CommentFrameProps) {
  const text = useText();
  const { userApi } = useAppStore().requireUser();
  return (
    <Article className={showLine ? "joined" : undefined}>
      <header>
        <Avatar alt={userName} src={userApi.getUserAvatar(userGuid)} sx={{ width: 24, height: 24, fontSize: 12 }} />
        <b>{userName}</b>
        {created !== undefined && <time>{fromNowString(text, created)}</time>}
      </header>
      {children}
    </Article>
  );
}

interface CommentItemProps {
  data: NoteComment;
  showLine: boolean;
  /** After a reply or a deletion. */
  onUpdate: () => void;
}

export function CommentItem({ data, showLine, onUpdate }: CommentItemProps) {
  const text = useText();
  const { docApi } = useNoteKbServices();
  const isOwn = data.userGuid === useAppStore().requireUser().account.userGuid;
  const [isReplying, setReplying] = useState(false);
  const remove = () => toastOnError(docApi.delComment(data.kbGuid, data.docGuid, data.sn).then(onUpdate));
  const handleSent = () => {
    setReplying(false);
    onUpdate();
  };

  return (
    <CommentFrame userGuid={data.userGuid} userName={data.userName} created={data.created} showLine={showLine}>
      <CommentEditor markdown={data.body} />
      {isReplying ? (
        <CommentForm parentSN={data.sn} onSent={handleSent} onCancel={() => setReplying(false)} />
      ) : (
        <ButtonBase className="handle" onClick={isOwn ? remove : () => setReplying(true)}>
          {text(isOwn ? "note.delete" : "note.reply")}
        </ButtonBase>
      )}
    </CommentFrame>
  );
}
