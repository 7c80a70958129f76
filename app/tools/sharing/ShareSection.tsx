import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { ChevronRight, Link, QrCode, UserPlus, Users } from "lucide-react";
import { useEffect, useState } from "react";
import { PanelEntry, PanelNote, PanelRow, PanelTitle } from "../../editorext/toolbarKit/panelParts.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { LoadingSpinner } from "../../uikit/feedback/LoadingSpinner.tsx";
import { StyledSwitch } from "../../uikit/inputs/StyledSwitch.tsx";
import { copyText } from "../../viewkit/clipboard.ts";
import { SharePageContent } from "../../editorext/toolbarKit/SharePageContent.ts";
import type { usePublicShare } from "./usePublicShare.ts";

const Circles = styled("div")({ display: "flex", margin: "8px 0" });

const CircleButton = styled(ButtonBase)(({ theme }) => ({
  flex: 1,
  flexDirection: "column",
  gap: 6,
  color: theme.color.circleButton,
  font: "inherit",
  fontSize: 12,
  "& svg": {
    boxSizing: "content-box",
    padding: 12,
    borderRadius: "50%",
    backgroundColor: theme.backgroundColor.circleBackgroundButton,
  },
  "&:hover svg, &.Mui-focusVisible svg": {
    color: theme.color.primaryActive,
    backgroundColor: theme.backgroundColor.circleBackgroundButtonActive,
  },
  "&:disabled": { color: theme.color.circleButtonTextDisabled },
}));

type OnPage = (page: SharePageContent) => void;

function CollaboratorEntries({ onPage }: { onPage: OnPage }) {
  const text = useText();
  const { docGuid } = useCurrentNote();
  const { shareApi } = useNoteKbServices();
  const [count, setCount] = useState<number>();
  useEffect(() => logFailure(shareApi.getMemberCount(docGuid).then(setCount), "getMemberCount"), [shareApi, docGuid]);
  return (
    <>
      <PanelNote>{text("note.collaborate")}</PanelNote>
      <PanelEntry onClick={() => onPage(SharePageContent.MEMBERS)}>
        <Users />
        {text("note.collaborateMember", { count: count ?? "…" })}
        <ChevronRight style={{ marginLeft: "auto" }} />
      </PanelEntry>
      <PanelEntry onClick={() => onPage(SharePageContent.INVITE)}>
        <UserPlus />
        {text("note.inviteCollaborator")}
      </PanelEntry>
    </>
  );
}

/** The upper half of the share popover's first page: the public link, and the collaborators. */
export function ShareSection({
  share,
  hasFailed,
  toggle,
  onPage,
}: ReturnType<typeof usePublicShare> & { onPage: OnPage }) {
  const text = useText();
  const isCoEdit = isCoEditNote(useCurrentNote().type);
  const { kb } = useNoteKbServices();
  const isPublic = share?.isPublic ?? false;
  const disabled = !share || (isCoEdit && !kb.personal);

  const linkButtons = (
    <Circles>
      <CircleButton disableRipple disabled={disabled} onClick={() => copyText(share?.url ?? "")}>
        <Link size={20} />
        {text("note.copyShareLink")}
      </CircleButton>
      <CircleButton disableRipple disabled={disabled} onClick={() => onPage(SharePageContent.QRCODE)}>
        <QrCode size={20} />
        {text("note.shareQRCode")}
      </CircleButton>
    </Circles>
  );
  const publicSwitch = (
    <PanelRow>
      <b className="grow">{text("note.publicShare")}</b>
      {share || hasFailed || isCoEdit ? (
        <StyledSwitch
          size="small"
          slotProps={{ input: { role: "switch", "aria-label": text("note.publicShare") } }}
          disabled={disabled}
          checked={isPublic}
          onChange={toggle}
        />
      ) : (
        <LoadingSpinner />
      )}
    </PanelRow>
  );

  if (isCoEdit) {
    return (
      <>
        <PanelTitle>{text("note.shareAndCollaborate")}</PanelTitle>
        <PanelNote>{text("note.share")}</PanelNote>
        {linkButtons}
        {publicSwitch}
        <PanelNote style={{ marginTop: 0 }}>
          {text(isPublic ? "note.collaborationPublicShareText" : "note.collaborationNonPublicShareText")}
        </PanelNote>
        {!kb.personal && <PanelNote style={{ marginTop: 0 }}>{text("note.onlyPersonalPublicShare")}</PanelNote>}
        <CollaboratorEntries onPage={onPage} />
      </>
    );
  }
  return (
    <>
      <PanelTitle>{text("note.share")}</PanelTitle>
      {publicSwitch}
      <PanelNote style={{ marginTop: 0 }}>
        {share && text(isPublic ? "note.publicShareText" : "note.nonPublicShareText")}
        {hasFailed && text("note.shareUnknown")}
      </PanelNote>
      {isPublic && linkButtons}
    </>
  );
}
