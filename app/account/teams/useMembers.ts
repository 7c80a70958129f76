import { useEffect, useEffectEvent, useState } from "react";
import type { KbEntity } from "../../../sdk/index.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { toastFailure } from "../../uikit/notices/failures.ts";
import { type MemberRow, toGroupRows, toTeamRows } from "./memberRows.ts";
import { refreshSidebarList } from "./refreshSidebarList.ts";

export interface Members {
  /** Empty outside any team. */
  team: readonly MemberRow[];
  /** The group's members, or without a group the team's. Nothing until they are read. */
  rows: readonly MemberRow[] | undefined;
  /** Why they could not be read. */
  failure: string;
  refresh: () => void;
  setRole: (members: readonly MemberRow[], role: number) => Promise<void>;
  remove: (members: readonly MemberRow[]) => Promise<void>;
}

/** The members of one team or group, from the server. A change shows in place: no row moves under the pointer. */
export function useMembers(bizGuid: string, kb: KbEntity | undefined): Members {
  const store = useAppStore();
  const [team, setTeam] = useState<readonly MemberRow[]>([]);
  const [rows, setRows] = useState<readonly MemberRow[]>();
  const [failure, setFailure] = useState("");

  const refresh = () => {
    const user = store.requireUser();
    const reading = Promise.all([
      bizGuid ? user.bizApi.getBizMembers(bizGuid) : [],
      kb && user.getKbService(kb).kbMemberApi.getKbUsers(),
    ]);
    const show = ([ofTeam, ofGroup]: Awaited<typeof reading>) => {
      const teamRows = toTeamRows(ofTeam);
      store.setCurrentBizUsers(ofTeam);
      setTeam(teamRows);
      setRows(ofGroup ? toGroupRows(ofGroup, teamRows) : teamRows);
    };
    reading.then(show).catch((err: unknown) => {
      setFailure(describeFailure(err));
      toastFailure(err);
    });
  };
  const readFirst = useEffectEvent(refresh);
  useEffect(() => readFirst(), []);

  const changed = (members: readonly MemberRow[], change: (row: MemberRow) => MemberRow | []) => {
    const guids = new Set(members.map(({ userGuid }) => userGuid));
    setRows((before) => before?.flatMap((row) => (guids.has(row.userGuid) ? change(row) : row)));
    if (guids.has(store.requireUser().account.userGuid)) refreshSidebarList(store);
  };

  const setRole = async (members: readonly MemberRow[], role: number) => {
    const user = store.requireUser();
    const users = members.map(({ userId }) => ({ userId }));
    const bizUsers = members.map(({ userId, userGuid }) => ({ userId, userGuid, userGroup: String(role) }));
    if (kb) await user.getKbService(kb).kbMemberApi.addOrPutKbUser(role, users);
    else await user.bizApi.updateBizUsers({ bizGuid, bizUsers });
    changed(members, (row) => ({ ...row, role }));
  };

  const remove = async (members: readonly MemberRow[]) => {
    const user = store.requireUser();
    const ids = members.map((row) => (kb ? row.userId : row.userGuid));
    if (kb) await user.getKbService(kb).kbMemberApi.deleteKbUser(ids);
    else await user.bizApi.deleteBizUsers(bizGuid, ids);
    changed(members, () => []);
  };

  return { team, rows, failure, refresh, setRole, remove };
}
