import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { BizUserRole, KbEntity } from "../../../../sdk/index.ts";
import { useText } from "../../../store/i18n/useText.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { Loading } from "../../../uikit/controls/Loading.tsx";
import { SearchBox } from "../../../uikit/inputs/SearchBox.tsx";
import { KbTile } from "./KbTile.tsx";

const Panel = styled("div")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  boxSizing: "border-box",
  width: "min(clamp(600px, 60vw, 1000px), 100vw - 32px)",
  height: "min(clamp(400px, 60vh, 1000px), 100vh - 32px)",
  paddingTop: 20,
  "& .search": { flex: "none", width: 256, marginLeft: 24 },
  "& .sections": { marginTop: 8, padding: "12px 24px 24px", overflowY: "auto", scrollbarWidth: "thin" },
  "& h2": { margin: "20px 0 8px", color: theme.color.dialogContentText, fontSize: 12, fontWeight: 600 },
  "& .tiles": { display: "grid", gridTemplateColumns: "repeat(auto-fill, minmax(170px, 1fr))", gap: 10 },
}));

/** All the user's knowledge bases, by team. */
export const GroupList = observer(function GroupList({ onKbSelect }: { onKbSelect: (kb: KbEntity) => void }) {
  const { kbs, favoriteList } = useAppStore();
  const text = useText();
  const [filter, setFilter] = useState("");
  if (!kbs) return <Loading size={16} />;

  const favorites = favoriteList.favorites.flatMap(({ obj }) => (obj instanceof KbEntity ? [obj] : []));
  const teams = kbs.bizs.filter((entry) => entry.kbs.length > 0 || entry.biz.userRole <= BizUserRole.ADMIN);
  const matches = (kb: KbEntity) => {
    const names = kb.personal ? [kb.name, text("common.personalNotes")] : [kb.name];
    return names.some((name) => !name || name.toLowerCase().includes(filter));
  };

  const section = (key: string, heading: string, list: KbEntity[]) => (
    <section key={key}>
      {heading && <h2>{heading}</h2>}
      <div className="tiles">
        {list.filter(matches).map((kb) => (
          <KbTile key={kb.kbGuid} kb={kb} onSelect={onKbSelect} />
        ))}
      </div>
    </section>
  );

  return (
    <Panel>
      <SearchBox
        className="search"
        showPlaceholderAlways
        placeholder={text("common.searchGroups")}
        onChange={(event) => setFilter(event.target.value.toLowerCase())}
        onExitSearch={() => setFilter("")}
      />
      <div className="sections">
        {section("personal", "", [kbs.personalKb])}
        {favorites.length > 0 && section("favorites", text("groups.favoriteGroup"), favorites)}
        {teams.map((team) => section(team.biz.bizGuid, team.biz.name, team.kbs))}
        {kbs.payReadKbs.length > 0 && section("payRead", text("groups.payRead"), kbs.payReadKbs)}
        {kbs.personalGroups.length > 0 && section("groups", text("groups.personal"), kbs.personalGroups)}
      </div>
    </Panel>
  );
});
