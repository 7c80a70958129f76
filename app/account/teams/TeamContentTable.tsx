import Checkbox from "@mui/material/Checkbox";
import IconButton from "@mui/material/IconButton";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { xor } from "es-toolkit";
import { ChevronDown, Crown, Ellipsis } from "lucide-react";
import { type MouseEvent, useState } from "react";
import type { BizEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { classNames } from "../../uikit/classNames.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { LoadingSpinner } from "../../uikit/feedback/LoadingSpinner.tsx";
import { Pagination } from "../../uikit/feedback/Pagination.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { MemberAvatar } from "../../viewkit/MemberAvatar.tsx";
import { AssignGroupsDialog } from "./AssignGroupsDialog.tsx";
import { type RoleFamily, roleText } from "./Authority.ts";
import { type MemberRow, pageOf, searchRows } from "./memberRows.ts";
import { RoleMenu } from "./RoleMenu.tsx";
import type { Members } from "./useMembers.ts";

const Table = styled("table")(({ theme }) => ({
  width: "100%",
  marginBottom: 12,
  borderCollapse: "collapse",
  tableLayout: "fixed",
  "& th, & td": { height: 44, padding: "0 6px", overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "& th": { color: theme.color.infoSettingText, fontWeight: 400, textAlign: "left" },
  "& thead": { borderBottom: `1px solid ${theme.borderColor.settingDivider}` },
  "& tbody tr:hover, &.selecting thead": { backgroundColor: theme.backgroundColor.membersBanner },
  "&:not(.selecting) tbody tr:not(:hover, :focus-within) .on-hover": { opacity: 0 },
  "& svg": { verticalAlign: "middle" },
  "& .line": { display: "flex", alignItems: "center", gap: 8 },
  "& .line > span": { overflow: "hidden", textOverflow: "ellipsis" },
  "& .bar": { gap: 24, color: theme.color.baseText, "& > :last-child": { marginLeft: "auto" } },
}));

interface TeamContentTableProps {
  biz?: BizEntity;
  family: RoleFamily;
  members: Members;
  query: string;
  isAdminUser: boolean;
}

/** The members, ten to a page, with the controls that change one of them or the selected ones. */
export function TeamContentTable({ biz, family, members, query, isAdminUser }: TeamContentTableProps) {
  const text = useText();
  const [wantedPage, setWantedPage] = useState(1);
  const [selection, setSelection] = useState<string[]>([]);
  const [menu, setMenu] = useState<{ kind: "role" | "more"; anchor: HTMLElement; rows: MemberRow[] }>();
  const [assigned, setAssigned] = useState<MemberRow[]>();

  const { page, pageCount, rows } = pageOf(searchRows(members.rows ?? [], query), wantedPage);
  const selectable = rows.filter((row) => row.userGuid !== biz?.ownerGuid);
  const selected = selectable.filter((row) => selection.includes(row.userGuid));
  const allSelected = selected.length > 0 && selected.length === selectable.length;

  const opener = (kind: "role" | "more", of: MemberRow[]) => ({
    "aria-haspopup": "menu" as const,
    onClick: (event: MouseEvent<HTMLElement>) => setMenu({ kind, anchor: event.currentTarget, rows: of }),
  });
  const endCommand = () => {
    setMenu(undefined);
    setAssigned(undefined);
    setSelection([]);
  };
  const run = (change: Promise<void>) => {
    endCommand();
    toastOnError(change);
  };

  const renderRow = (row: MemberRow) => {
    const isOwner = !selectable.includes(row);
    const isEditable = isAdminUser && !isOwner;
    const role = roleText(text, family, row.role);
    return (
      <tr key={row.userGuid}>
        <td>
          {isOwner ? (
            <Crown role="img" aria-label={text("team.role.0")} size={18} color="#FFB806" />
          ) : (
            <Checkbox
              size="small"
              className="on-hover"
              slotProps={{ input: { "aria-label": row.alias } }}
              checked={selected.includes(row)}
              onChange={() => setSelection(xor(selection, [row.userGuid]))}
            />
          )}
        </td>
        <td>
          <div className="line">
            <MemberAvatar userGuid={row.userGuid} name={row.alias} size={24} />
            <span title={row.alias}>{row.alias}</span>
          </div>
        </td>
        <td title={row.userId}>{row.userId}</td>
        <td>
          {isEditable ? (
            <TextButton {...opener("role", [row])}>
              {role} <ChevronDown size={14} className="on-hover" />
            </TextButton>
          ) : (
            role
          )}
        </td>
        <td>
          {isEditable && family === "team" && selected.length === 0 && (
            <IconButton className="on-hover" aria-label={text("common.more")} {...opener("more", [row])}>
              <Ellipsis size={16} />
            </IconButton>
          )}
        </td>
      </tr>
    );
  };

  return (
    <>
      <Table className={classNames(selected.length > 0 && "selecting")} aria-busy={!members.rows && !members.failure}>
        <colgroup>
          {[32, 170, undefined, 130, 36].map((width, index) => (
            <col key={index} style={{ width }} />
          ))}
        </colgroup>
        <thead>
          <tr>
            <td>
              <Checkbox
                size="small"
                slotProps={{ input: { "aria-label": text("note.selectAll") } }}
                checked={allSelected}
                onChange={() => setSelection(allSelected ? [] : selectable.map((row) => row.userGuid))}
              />
            </td>
            {selected.length > 0 ? (
              <td colSpan={4}>
                <div className="line bar">
                  {text("label.selected", { count: selected.length })}
                  <TextButton {...opener("role", selected)}>
                    {text("label.setting.auth")} <ChevronDown size={14} />
                  </TextButton>
                  {family === "team" && (
                    <TextButton onClick={() => setAssigned(selected)}>{text("label.setting.group")}</TextButton>
                  )}
                  <TextButton onClick={endCommand}>{text("label.cancel.selected")}</TextButton>
                </div>
              </td>
            ) : (
              <>
                <th scope="col">{text("team.label.name")}</th>
                <th scope="col">{text("team.label.userId")}</th>
                <th scope="col" colSpan={2}>
                  {text("team.label.auth")}
                </th>
              </>
            )}
          </tr>
        </thead>
        <tbody>
          {rows.map(renderRow)}
          {!members.rows && (
            <tr>
              <td colSpan={5} align="center">
                {members.failure || <LoadingSpinner />}
              </td>
            </tr>
          )}
        </tbody>
      </Table>
      <Pagination
        align="right"
        count={pageCount}
        index={page}
        onChange={(next) => {
          setWantedPage(next);
          setSelection([]);
        }}
      />

      {menu?.kind === "role" && (
        <RoleMenu
          anchor={menu.anchor}
          family={family}
          current={menu.rows.length === 1 ? menu.rows[0]?.role : undefined}
          onRole={(role) => run(members.setRole(menu.rows, role))}
          onRemove={() => run(members.remove(menu.rows))}
          onClose={() => setMenu(undefined)}
        />
      )}
      {menu?.kind === "more" && (
        <Menu open={!assigned} anchorEl={menu.anchor} onClose={endCommand}>
          <MenuItem onClick={() => setAssigned(menu.rows)}>{text("team.setting.group")}</MenuItem>
        </Menu>
      )}
      {assigned && biz && <AssignGroupsDialog bizGuid={biz.bizGuid} users={assigned} onClose={endCommand} />}
    </>
  );
}
