import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { useState } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { DialogButton } from "../../uikit/dialogs/dialogKit.tsx";
import { SearchBox } from "../../uikit/inputs/SearchBox.tsx";
import { isGroupAdmin, isTeamAdmin } from "./Authority.ts";
import { GroupSettings } from "./GroupSettings.tsx";
import { InviteLinkDialog } from "./InviteLinkDialog.tsx";
import { InviteMembersDialog } from "./InviteMembersDialog.tsx";
import type { TeamPageProps } from "./TeamAdminDialog.tsx";
import { TeamContentTable } from "./TeamContentTable.tsx";
import { TeamSettings } from "./TeamSettings.tsx";
import { useMembers } from "./useMembers.ts";

const Page = styled("div")({
  display: "flex",
  flex: 1,
  flexDirection: "column",
  minWidth: 0,
  "& > header": { display: "flex", alignItems: "center", gap: 12, padding: "12px 52px 8px 12px" },
  "& > header .search": { flex: "0 1 180px", marginLeft: "auto" },
  "& .MuiTabs-root": { flex: "none" },
  "& .MuiTab-root": { textTransform: "none", fontSize: 14, paddingInline: 12 },
  "& > section": { flex: 1, padding: "8px 24px 16px", overflowY: "auto", scrollbarWidth: "thin" },
  "@media (width < 600px)": { "& > header": { flexWrap: "wrap", paddingRight: 12 } },
});

type Invitation = "team" | "email" | "link";

/** The members and the settings of a team or group. Key it by that one's guid. */
export function TeamMembersPage(props: TeamPageProps) {
  const { biz, kb } = props;
  const text = useText();
  const bizGuid = biz?.bizGuid ?? kb?.bizGuid ?? "";
  const members = useMembers(bizGuid, kb);
  const [tab, setTab] = useState<"members" | "setting">("members");
  const [query, setQuery] = useState("");
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);
  const [invitation, setInvitation] = useState<Invitation>();
  const family = kb ? "group" : "team";
  const isAdminUser = isTeamAdmin(biz) || isGroupAdmin(kb);

  const entry = (id: MessageId, kind: Invitation) => (
    <MenuItem
      onClick={() => {
        setMenuAnchor(null);
        setInvitation(kind);
      }}
    >
      {text(id)}
    </MenuItem>
  );
  const closeInvitation = () => {
    setInvitation(undefined);
    members.refresh();
  };
  const changeTab = (next: typeof tab) => {
    setTab(next);
    setQuery("");
    // The settings change names and roles.
    if (next === "members") members.refresh();
  };

  return (
    <Page>
      <header>
        <Tabs value={tab} onChange={(_event, next: typeof tab) => changeTab(next)}>
          <Tab value="members" label={text(`${family}.members`)} />
          <Tab value="setting" label={text(`${family}.setting`)} />
        </Tabs>
        {tab === "members" && (
          <SearchBox
            className="search"
            showPlaceholderAlways
            placeholder={text("common.search")}
            onSearch={setQuery}
            onExitSearch={() => setQuery("")}
          />
        )}
        {tab === "members" && isAdminUser && (
          <DialogButton
            id="team.invite.member"
            aria-haspopup="menu"
            onClick={(event) => setMenuAnchor(event.currentTarget)}
          />
        )}
      </header>
      <section role="tabpanel" aria-label={text(`${family}.${tab}`)}>
        {tab === "members" && (
          <TeamContentTable key={query} biz={biz} family={family} {...{ members, query, isAdminUser }} />
        )}
        {tab === "setting" && kb && <GroupSettings {...props} kb={kb} bizUsers={members.team} />}
        {tab === "setting" && !kb && biz && <TeamSettings biz={biz} bizUsers={members.team} onClose={props.onClose} />}
      </section>

      <Menu open={!!menuAnchor} anchorEl={menuAnchor} onClose={() => setMenuAnchor(null)}>
        {kb && entry("team.invite.group", "team")}
        {entry("team.invite.email", "email")}
        {kb && biz && entry("team.invite.link", "link")}
      </Menu>
      {invitation === "link" && kb && <InviteLinkDialog kbGuid={kb.kbGuid} onClose={closeInvitation} />}
      {/* Each keeps its own entries: an address that was left in one isn't to hide the members that the other offers. */}
      {(["team", "email"] as const).map((way) => (
        <InviteMembersDialog
          key={way}
          open={invitation === way}
          // A group's administrator may not add to the team; the server does so for those who enter the group.
          bizGuid={isTeamAdmin(biz) ? bizGuid : ""}
          kb={kb}
          bizUsers={kb ? members.team : []}
          groupUsers={members.rows ?? []}
          offersAtOnce={way === "team"}
          onClose={closeInvitation}
        />
      ))}
    </Page>
  );
}
