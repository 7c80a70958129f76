import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import type { BizEntity, KbEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { DialogCloseButton, DialogFrame } from "../../uikit/dialogs/DialogFrame.tsx";
import { isTeamAdmin } from "./Authority.ts";
import { TeamMembersPage } from "./TeamMembersPage.tsx";
import { TeamSidebar } from "./TeamSidebar.tsx";

const Frame = styled(DialogFrame)({
  "& .MuiDialog-paper": { flexDirection: "row", width: "max(70vw, 800px)", height: 640, padding: 0, fontSize: 14 },
  // Too narrow for the groups beside the page: they stand above it.
  "@media (width < 600px)": {
    "& .MuiDialog-paper": { flexDirection: "column", height: "100%" },
    "& nav": { flexBasis: "auto", maxHeight: "40%", paddingRight: 44 },
  },
});

/** What the administration shows: a group if there is one, else the team. */
export interface TeamPageProps {
  biz?: BizEntity;
  kb?: KbEntity;
  onKbChange: (biz: BizEntity | undefined, kb?: KbEntity) => void;
  onClose: () => void;
}

/** The administration of a team and its groups. It is open for as long as it is drawn. */
export const TeamAdminDialog = observer(function TeamAdminDialog(props: TeamPageProps) {
  const store = useAppStore();
  const text = useText();

  // The caller's records say what is chosen; names and roles are taken as the store knows them now.
  const entry = store.kbs?.bizMap.get(props.biz?.bizGuid ?? props.kb?.bizGuid ?? "");
  const biz = entry?.biz ?? props.biz;
  const allGroups = biz && isTeamAdmin(biz) ? store.bizKbs.get(biz.bizGuid) : undefined;
  const listed = allGroups ?? entry?.kbs;
  const kbGuid = props.kb?.kbGuid;
  const kb = kbGuid ? (store.kbs?.getKb(kbGuid) ?? listed?.find((group) => group.kbGuid === kbGuid)) : undefined;
  const page = { ...props, biz, kb: kb ?? props.kb };

  const label = text(kbGuid ? "dialog.manage.group.title" : "dialog.manage.team.title");
  return (
    <Frame open width={800} slotProps={{ paper: { "aria-label": label } }} onClose={props.onClose}>
      <TeamSidebar {...page} groups={listed ?? (page.kb ? [page.kb] : [])} />
      <TeamMembersPage key={kbGuid ?? biz?.bizGuid} {...page} />
      <DialogCloseButton onClick={props.onClose} />
    </Frame>
  );
});
