import { useState } from "react";
import { FormattedMessage } from "react-intl";
import { openServiceUrl } from "../../store/openLocalizedUrl.ts";
import { PanelNote } from "../../editorext/toolbarKit/panelParts.tsx";
import { type PanelProps, ToolbarPanel } from "../../editorext/toolbarKit/ToolbarPanel.tsx";
import { useCurrentNote } from "../../viewkit/NoteContext.ts";
import { useText } from "../../texts/useText.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { NoteExportSection } from "../exports/NoteExportSection.tsx";
import { CollaboratorListPage } from "./CollaboratorListPage.tsx";
import { InviteCollaboratorsPage } from "./InviteCollaboratorsPage.tsx";
import { SharePageContent } from "../../editorext/toolbarKit/SharePageContent.ts";
import { ShareQrCodePage } from "./ShareQrCodePage.tsx";
import { ShareSection } from "./ShareSection.tsx";
import { usePublicShare } from "./usePublicShare.ts";

const { SHARE, INVITE, MEMBERS, QRCODE } = SharePageContent;

/** The panel that shares the page's note and exports it. */
export function ShareModal({ pageType = SHARE, ...panel }: PanelProps & { pageType?: SharePageContent }) {
  const text = useText();
  const note = useCurrentNote();
  const publicShare = usePublicShare();
  const [page, setPage] = useState(pageType);
  const goBack = () => setPage(SHARE);

  const link = (
    <TextButton style={{ textDecoration: "underline" }} onClick={() => openServiceUrl()}>
      {text("app.serviceTerm")}
    </TextButton>
  );
  return (
    <ToolbarPanel {...panel} takesFocus width={280} label={text("toolbar.share")}>
      {page === SHARE && (
        <>
          <ShareSection {...publicShare} onPage={setPage} />
          <NoteExportSection />
          {!isCoEditNote(note.type) && (
            <PanelNote>
              <FormattedMessage id="note.shareNotifyText" values={{ link }} />
            </PanelNote>
          )}
        </>
      )}
      {page === INVITE && <InviteCollaboratorsPage onGoBack={goBack} />}
      {page === MEMBERS && <CollaboratorListPage onGoBack={goBack} />}
      {page === QRCODE && <ShareQrCodePage url={publicShare.share?.url ?? ""} onGoBack={goBack} />}
    </ToolbarPanel>
  );
}
