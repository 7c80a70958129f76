import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { Settings } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { type BizEntity, KbEntity } from "../../../../sdk/index.ts";
import { isTeamAdmin } from "../../../account/teams/Authority.ts";
import { useText } from "../../../texts/useText.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { Loading } from "../../../uikit/controls/Loading.tsx";
import { TextButton } from "../../../uikit/controls/TextButton.tsx";
import { SearchBox } from "../../../uikit/inputs/SearchBox.tsx";
import { KbTile } from "./KbTile.tsx";
import { lazyComponent } from "../../../uikit/lazyComponent.ts";

const CreateTeamDialog = lazyComponent(
  async () => (await import("../../../account/teams/CreateTeamDialog.tsx")).CreateTeamDialog,
);
const TeamAdminDialog = lazyComponent(
  async () => (await import("../../../account/teams/TeamAdminDialog.tsx")).TeamAdminDialog,
);

const Panel = styled("div")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  boxSizing: "border-box",
  width: "min(clamp(600px, 60vw, 1000px), 100vw - 32px)",
  height: "min(clamp(400px, 60vh, 1000px), 100vh - 32px)",
  paddingTop: 20,
  "& > header": { display: "flex", justifyContent: "space-between", gap: 12, padding: "0 24px" },
  "& .search": { flex: "0 1 256px" },
  "& .create-team": { color: theme.color.primaryActive, whiteSpace: "nowrap" },
  "& .heading": { display: "flex", alignItems: "center", gap: 4, margin: "16px 0 6px", minHeight: 24 },
  "& .heading button": { color: theme.color.kbListIconButton },
  "& .sections": { marginTop: 8, padding: "12px 24px 24px", overflowY: "auto", scrollbarWidth: "thin" },
  "& h2": { margin: 0, color: theme.color.dialogContentText, fontSize: 12, fontWeight: 600 },
  "& .tiles": {
    display: "grid",
    gridTemplateColumns: "repeat(auto-fill, minmax(clamp(170px, 30%, 228px), 1fr))",
    gap: 10,
  },
}));

/** All the user's knowledge bases, by team. */
export const GroupList = observer(function GroupList({ onKbSelect }: { onKbSelect: (kb: KbEntity) => void }) {
  const { kbs, favoriteList, user } = useAppStore();
  const text = useText();
  const [filter, setFilter] = useState("");
  /** Nothing until the dialog is first asked for; from then on it stays mounted and keeps its step. */
  const [createsTeam, setCreatesTeam] = useState<boolean>();
  const [managed, setManaged] = useState<{ biz?: BizEntity; kb?: KbEntity }>();
  if (!kbs) return <Loading size={16} />;

  const favorites = favoriteList.favorites.flatMap(({ obj }) => (obj instanceof KbEntity ? [obj] : []));
  const teams = kbs.bizs.filter((entry) => entry.kbs.length > 0 || isTeamAdmin(entry.biz));
  const ownsTeam = kbs.bizs.some(({ biz }) => biz.ownerGuid === user?.account.userGuid);
  const matches = (kb: KbEntity) => {
    const names = kb.personal ? [kb.name, text("common.personalNotes")] : [kb.name];
    return names.some((name) => !name || name.toLowerCase().includes(filter));
  };

  const section = (key: string, heading: string, list: KbEntity[], biz?: BizEntity) => (
    <section key={key}>
      {heading && (
        <div className="heading">
          <h2>{heading}</h2>
          {isTeamAdmin(biz) && (
            <IconButton aria-label={text("groups.manage", { name: heading })} onClick={() => setManaged({ biz })}>
              <Settings size={15} />
            </IconButton>
          )}
        </div>
      )}
      <div className="tiles">
        {list.filter(matches).map((kb) => (
          <KbTile key={kb.kbGuid} kb={kb} onSelect={onKbSelect} onManage={() => setManaged({ kb })} />
        ))}
      </div>
    </section>
  );

  return (
    <Panel>
      <header>
        <SearchBox
          className="search"
          showPlaceholderAlways
          placeholder={text("common.searchGroups")}
          onChange={(event) => setFilter(event.target.value.toLowerCase())}
          onExitSearch={() => setFilter("")}
        />
        {!ownsTeam && (
          <TextButton className="create-team" onClick={() => setCreatesTeam(true)}>
            {text("button.createTeam")}
          </TextButton>
        )}
      </header>
      <div className="sections">
        {section("personal", "", [kbs.personalKb])}
        {favorites.length > 0 && section("favorites", text("groups.favoriteGroup"), favorites)}
        {teams.map((team) => section(team.biz.bizGuid, team.biz.name, team.kbs, team.biz))}
        {kbs.payReadKbs.length > 0 && section("payRead", text("groups.payRead"), kbs.payReadKbs)}
        {kbs.personalGroups.length > 0 && section("groups", text("groups.personal"), kbs.personalGroups)}
      </div>
      {createsTeam !== undefined && <CreateTeamDialog open={createsTeam} onClose={() => setCreatesTeam(false)} />}
      {managed && (
        <TeamAdminDialog
          {...managed}
          onKbChange={(biz, kb) => setManaged({ biz, kb })}
          onClose={() => setManaged(undefined)}
        />
      )}
    </Panel>
  );
});
