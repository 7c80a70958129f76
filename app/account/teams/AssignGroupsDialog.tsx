import Tab from "@mui/material/Tab";
import Tabs from "@mui/material/Tabs";
import { xor } from "es-toolkit";
import { observer } from "mobx-react-lite";
import { useEffect, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { Authority } from "./Authority.ts";
import { ChoiceGrid } from "./ChoiceGrid.tsx";
import type { MemberRow } from "./memberRows.ts";
import { refreshSidebarList } from "./refreshSidebarList.ts";
import { Form, TeamDialog, GroupRoleSelect, Tip } from "./teamControls.tsx";

interface AssignGroupsDialogProps {
  bizGuid: string;
  users: readonly MemberRow[];
  onClose: () => void;
}

/** Adds members of a team to its groups. A single member can also be taken out of groups here. */
export const AssignGroupsDialog = observer(function AssignGroupsDialog(props: AssignGroupsDialogProps) {
  const { bizGuid, users, onClose } = props;
  const store = useAppStore();
  const text = useText();
  const { busy, run } = useRequest();
  const onlyGuid = users.length === 1 ? users[0]?.userGuid : undefined;
  const [joined, setJoined] = useState<unknown[] | undefined>(onlyGuid ? undefined : []);
  const [tab, setTab] = useState<"others" | "joined">("others");
  const showsJoined = tab === "joined";
  /** Under "Others" the groups to enter, under "Joined" those to leave. */
  const [toggled, setToggled] = useState<string[]>([]);
  const [role, setRole] = useState<number>(Authority.group.defaultCode);

  useEffect(() => {
    if (!onlyGuid) return;
    const reading = store.requireUser().bizApi.getBizUserKbList(bizGuid, onlyGuid);
    toastOnError(reading.then((groups) => setJoined(groups.map((group) => group.kbGuid))));
  }, [store, bizGuid, onlyGuid]);

  const groups = store.getBizGroups(bizGuid).filter((group) => joined?.includes(group.kbGuid) === showsJoined);
  const isSelected = (kbGuid: string) => toggled.includes(kbGuid) !== showsJoined;
  const allSelected = groups.every((group) => isSelected(group.kbGuid));
  const selectAll = () => setToggled(allSelected === showsJoined ? groups.map((group) => group.kbGuid) : []);

  const commit = async () => {
    const userIds = users.map(({ userId }) => userId);
    const newcomers = userIds.map((userId) => ({ userId }));
    const changes = groups
      .filter((group) => toggled.includes(group.kbGuid))
      .map((group) => store.requireUser().getKbService(group).kbMemberApi)
      .map((api) => (showsJoined ? api.deleteKbUser(userIds) : api.addOrPutKbUser(role, newcomers)));
    await Promise.all(changes);
    refreshSidebarList(store);
    onClose();
  };

  return (
    <TeamDialog
      open
      titleId="team.setGroups.title"
      loading={busy}
      disabledCommitBtn={toggled.length === 0}
      onCommit={() => run(commit)}
      onClose={onClose}
    >
      <Form>
        {onlyGuid && (
          <Tabs
            value={tab}
            sx={{ "& .MuiTab-root": { textTransform: "none" } }}
            onChange={(_event, next: typeof tab) => {
              setTab(next);
              setToggled([]);
            }}
          >
            <Tab value="others" label={text("label.unJoined.group")} />
            <Tab value="joined" label={text("label.joined.group")} />
          </Tabs>
        )}
        <ChoiceGrid>
          {groups.length > 1 && (
            <button type="button" aria-pressed={allSelected} onClick={selectAll}>
              {text("note.selectAll")}
            </button>
          )}
          {groups.map(({ kbGuid, name }) => (
            <button
              key={kbGuid}
              type="button"
              title={name}
              aria-pressed={isSelected(kbGuid)}
              onClick={() => setToggled(xor(toggled, [kbGuid]))}
            >
              {name}
            </button>
          ))}
          {joined && groups.length === 0 && <Tip>{text("select.null")}</Tip>}
        </ChoiceGrid>
        {!showsJoined && <GroupRoleSelect role={role} onChange={setRole} />}
      </Form>
    </TeamDialog>
  );
});
