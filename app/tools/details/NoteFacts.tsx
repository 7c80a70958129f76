import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { type MouseEvent, type ReactNode, useEffect, useState } from "react";
import { PanelRow } from "../../editorext/toolbarKit/panelParts.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { canEditOwnNote } from "../../viewkit/noteKb.ts";
import { useNoteKbServices } from "../../viewkit/useNoteKbServices.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { toast } from "../../uikit/notices/toast.ts";
import { setLinkClipboard } from "../../viewkit/clipboard.ts";
import { ProtectNotes } from "../encryption/ProtectNotes.tsx";
import { isWebAddress, OriginLinkPopover } from "./OriginLinkPopover.tsx";
import { useNoteChange } from "./useNoteChange.ts";

const DATE_FORMAT = "yyyy-mm-dd h:MM";

const Row = styled(PanelRow)(({ theme }) => ({
  "& > span:first-of-type": { color: theme.color.toolbarModalSubTitle },
  "& button, & a": { color: theme.color.primaryActive },
}));

function Fact({ labelId, value, children }: { labelId: MessageId; value: ReactNode; children?: ReactNode }) {
  return (
    <Row>
      <span>{useText()(labelId)}</span>
      <span className="grow">{value}</span>
      {children}
    </Row>
  );
}

function useAuthor(): string {
  const { account } = useAppStore().requireUser();
  const { owner = "" } = useCurrentNote();
  const { kb, kbMemberApi } = useNoteKbServices();
  const [alias, setAlias] = useState<string>();
  useEffect(() => {
    if (!kb.bizGuid) return;
    const reading = kbMemberApi
      .getKbMembers()
      .then((all) => setAlias(all.find(({ userId }) => userId === owner)?.alias));
    logFailure(reading, "Failed to read the members");
  }, [kb, kbMemberApi, owner]);
  return (kb.personal ? account.displayName : alias) || owner;
}

/** Dates, author, encryption and origin of the page's note. */
export const NoteFacts = observer(function NoteFacts() {
  const text = useText();
  const note = useCurrentNote();
  const kb = useNoteKbServices();
  const changeNote = useNoteChange();
  const store = useAppStore();
  const canEdit = canEditOwnNote(store, note);
  const [linkButton, setLinkButton] = useState<HTMLElement | null>(null);
  const [protection, setProtection] = useState<{ type: "encrypt" | "decrypt"; left: number; top: number }>();
  const { title, url = "" } = note;
  const switchType = note.protected ? "decrypt" : "encrypt";
  // In a group only the team's certificate opens a note for all members.
  const hasTeamCert = store.kbs?.bizMap.get(kb.kb.bizGuid ?? "")?.biz.isEncrypt;
  const canSwitch = canEdit && Boolean(note.protected ? !kb.kb.isEncrypt : kb.kb.personal || hasTeamCert);

  const switchProtection = ({ currentTarget }: MouseEvent) => {
    const { left, bottom } = currentTarget.getBoundingClientRect();
    setProtection({ type: switchType, left, top: bottom + 8 });
  };
  const copyLink = () => {
    setLinkClipboard([{ title, url }]);
    void toast.success(text("setting.copySuccess"));
  };
  const link = (
    <a href={isWebAddress(url) ? url : undefined} title={url} target="_blank" rel="noreferrer">
      {url}
    </a>
  );

  return (
    <>
      <Fact labelId="note.createDate" value={fromNowString(text, note.created, DATE_FORMAT)} />
      <Fact labelId="note.editDate" value={fromNowString(text, note.dataModified, DATE_FORMAT)} />
      <Fact labelId="note.author" value={useAuthor()} />
      {!isCoEditNote(note.type) && (
        <Fact labelId="note.encryptStatus" value={text(note.protected ? "note.protected" : "note.notProtected")}>
          {canSwitch && <TextButton onClick={switchProtection}>{text(`button.${switchType}`)}</TextButton>}
        </Fact>
      )}
      <Fact labelId="note.originUrl" value={url && link}>
        {canEdit && (
          <TextButton onClick={(event) => setLinkButton(event.currentTarget)}>
            {text(url ? "button.edit" : "button.add")}
          </TextButton>
        )}
        {url && <TextButton onClick={copyLink}>{text("button.copy")}</TextButton>}
      </Fact>

      {linkButton && (
        <OriginLinkPopover
          anchorEl={linkButton}
          defaultUrl={url}
          onSubmit={(typed) => changeNote(() => ({ url: typed }))}
          onClose={() => setLinkButton(null)}
        />
      )}
      {protection && (
        <ProtectNotes
          type={protection.type}
          kb={kb}
          notes={[note]}
          anchorPosition={protection}
          onClose={() => setProtection(undefined)}
        />
      )}
    </>
  );
});
