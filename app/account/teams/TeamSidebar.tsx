import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { Building2, Dot, Plus } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import type { KbEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { isTeamAdmin } from "./Authority.ts";
import { CreateGroupDialog } from "./CreateGroupDialog.tsx";
import type { TeamPageProps } from "./TeamAdminDialog.tsx";

const Side = styled("nav")(({ theme }) => ({
  display: "flex",
  flex: "0 0 200px",
  flexDirection: "column",
  gap: 2,
  boxSizing: "border-box",
  minWidth: 0,
  padding: "16px 8px",
  backgroundColor: theme.backgroundColor.settingDialogSidebar,
  "& .groups": { maxHeight: 400, overflowY: "auto", scrollbarWidth: "thin" },
}));

const Entry = styled(ButtonBase)(({ theme }) => ({
  display: "flex",
  flex: "none",
  justifyContent: "start",
  gap: 8,
  width: "100%",
  height: 36,
  padding: "0 10px",
  borderRadius: 8,
  font: "inherit",
  "& svg": { flex: "none", width: 18, height: 18 },
  "& span": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "&:hover, &.Mui-focusVisible": { backgroundColor: theme.backgroundColor.chip },
  "&[aria-current=true]": { backgroundColor: theme.backgroundColor.settingActive },
  "&.team": { fontWeight: 600 },
  "&.create, &:disabled": { color: theme.color.infoSettingText },
}));

/** The team and its groups. Its administrators see all of them, also those that they are not in. */
export const TeamSidebar = observer(function TeamSidebar(props: TeamPageProps & { groups: readonly KbEntity[] }) {
  const { biz, kb, onKbChange } = props;
  const store = useAppStore();
  const text = useText();
  const [isCreating, setCreating] = useState(false);
  const administered = isTeamAdmin(biz) ? biz?.bizGuid : undefined;

  // Each new list of the user's own groups may mean a change of the team's.
  const { kbs } = store;
  useEffect(() => {
    if (!administered) return;
    const reading = store.requireUser().bizApi.getBizGroups(administered);
    logFailure(
      reading.then((groups) => store.setBizGroups(administered, groups)),
      "getBizGroups",
    );
  }, [store, administered, kbs]);

  const groups = props.groups.toSorted((a, b) => (a.name ?? "").localeCompare(b.name ?? ""));
  return (
    <Side>
      {biz && (
        <Entry className="team" aria-current={!kb} disabled={!administered} onClick={() => onKbChange(biz)}>
          <Building2 />
          <span title={biz.name}>{biz.name}</span>
        </Entry>
      )}
      <div className="groups">
        {groups.map((group) => (
          <Entry key={group.kbGuid} aria-current={group.kbGuid === kb?.kbGuid} onClick={() => onKbChange(biz, group)}>
            <Dot strokeWidth={5} />
            <span title={group.name}>{group.name}</span>
          </Entry>
        ))}
      </div>
      {administered && (
        <Entry className="create" onClick={() => setCreating(true)}>
          <Plus />
          {text("group.create")}
        </Entry>
      )}
      {administered && isCreating && (
        <CreateGroupDialog
          bizGuid={administered}
          onCreated={(group) => onKbChange(biz, group)}
          onClose={() => setCreating(false)}
        />
      )}
    </Side>
  );
});
