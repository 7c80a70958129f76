import Autocomplete from "@mui/material/Autocomplete";
import Chip from "@mui/material/Chip";
import TextField from "@mui/material/TextField";
import { uniqBy } from "es-toolkit";
import { useState } from "react";
import type { KbEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { validateEmail } from "../../uikit/inputs/contactRules.ts";
import { MemberAvatar } from "../../viewkit/MemberAvatar.tsx";
import { Authority } from "./Authority.ts";
import type { MemberRow } from "./memberRows.ts";
import { refreshSidebarList } from "./refreshSidebarList.ts";
import { Form, TeamDialog, GroupRoleSelect } from "./teamControls.tsx";

/** A member of the team, or a typed address, which has no guid. */
type Entry = Omit<MemberRow, "role">;

interface InviteMembersDialogProps {
  open: boolean;
  /** The team to add typed addresses to; may be empty. */
  bizGuid: string;
  kb?: KbEntity;
  bizUsers: readonly MemberRow[];
  groupUsers: readonly MemberRow[];
  /** The list of the team's members opens with the field. */
  offersAtOnce?: boolean;
  onClose: () => void;
}

/** Adds accounts to a team, and with a role to one of its groups. It keeps what was entered while it is closed. */
export function InviteMembersDialog({ bizGuid, kb, bizUsers, groupUsers, ...props }: InviteMembersDialogProps) {
  const store = useAppStore();
  const text = useText();
  const { busy, run } = useRequest();
  const [entries, setEntries] = useState<Entry[]>([]);
  const [typed, setTyped] = useState("");
  const [isRefused, setRefused] = useState(false);
  const [role, setRole] = useState<number>(Authority.group.defaultCode);
  const inGroup = new Set(groupUsers.map(({ userGuid }) => userGuid));
  const offered: Entry[] = bizUsers.filter(({ userGuid }) => !inGroup.has(userGuid));

  /** Nothing if a text among them is no address: it stays in the field, to be corrected. */
  const accept = (values: (Entry | string)[]): Entry[] | undefined => {
    const refused = values.find((value) => typeof value === "string" && !validateEmail(value.trim()));
    setTyped(typeof refused === "string" ? refused : "");
    setRefused(refused !== undefined);
    if (refused !== undefined) return undefined;
    const toEntry = (userId: string) =>
      offered.find((member) => member.userId === userId) ?? { userId, alias: userId, userGuid: "" };
    const next = values.map((value) => (typeof value === "string" ? toEntry(value.trim()) : value));
    const unique = uniqBy(next, ({ userId }) => userId);
    setEntries(unique);
    return unique;
  };

  const commit = async () => {
    const invited = accept(typed.trim() ? [...entries, typed] : entries);
    if (!invited?.length) return;
    const user = store.requireUser();
    const strangers = invited.filter(({ userGuid }) => !userGuid).map(({ userId }) => userId);
    const users = invited.map(({ userId }) => ({ userId }));
    if (bizGuid && strangers.length > 0) await user.bizApi.addBizUsers(bizGuid, Authority.biz.defaultCode, strangers);
    if (kb) await user.getKbService(kb).kbMemberApi.addOrPutKbUser(role, users);
    if (users.some(({ userId }) => userId === user.account.userId)) refreshSidebarList(store);
    setEntries([]);
    setRole(Authority.group.defaultCode);
    props.onClose();
  };

  const placeholder = text("team.emailInvite.placeholder");
  return (
    <TeamDialog
      open={props.open}
      titleId="group.invite.title"
      loading={busy}
      onCommit={() => run(commit, "error.inviteToTeam")}
      onClose={props.onClose}
    >
      <Form>
        <Autocomplete
          multiple
          freeSolo
          filterSelectedOptions
          disableClearable
          size="small"
          openOnFocus={props.offersAtOnce}
          options={offered}
          value={entries}
          inputValue={typed}
          getOptionLabel={(entry) => (typeof entry === "string" ? entry : `${entry.alias}(${entry.userId})`)}
          slotProps={{ listbox: { style: { fontSize: 14 } } }}
          onChange={(_event, values) => accept(values)}
          onInputChange={(_event, value, reason) => {
            if (reason !== "input") return;
            setTyped(value);
            setRefused(false);
          }}
          renderValue={(_values, getItemProps) =>
            entries.map(({ userGuid, userId, alias }, index) => (
              <Chip
                {...getItemProps({ index })}
                key={userId}
                size="small"
                label={alias || userId}
                icon={
                  userGuid ? (
                    <span>
                      <MemberAvatar userGuid={userGuid} name={alias} size={14} />
                    </span>
                  ) : undefined
                }
              />
            ))
          }
          renderInput={(field) => (
            <TextField
              {...field}
              autoFocus
              placeholder={entries.length === 0 ? placeholder : undefined}
              slotProps={{ ...field.slotProps, htmlInput: { ...field.slotProps.htmlInput, "aria-label": placeholder } }}
              error={isRefused}
              helperText={isRefused && text("setting.errorEmailValid")}
              sx={{ "& .MuiInputBase-root": { fontSize: 14, borderRadius: "6px" } }}
            />
          )}
        />
        {kb && <GroupRoleSelect role={role} onChange={setRole} />}
      </Form>
    </TeamDialog>
  );
}
