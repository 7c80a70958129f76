import MenuItem from "@mui/material/MenuItem";
import { Check, Eye, Pencil } from "lucide-react";
import { useState } from "react";
import type { MemberEntity, MemberPermission } from "../../../sdk/index.ts";
import { MemberAvatar } from "../../viewkit/MemberAvatar.tsx";
import { PanelIconButton, PanelMenu } from "../../editorext/toolbarKit/panelParts.tsx";
import type { Text } from "../../texts/intl.ts";
import { useText } from "../../texts/useText.ts";

export const PERMISSIONS = ["r", "w"] as const;

export const PERMISSION_LOOKS = {
  r: { textId: "note.readPermission", Icon: Eye },
  w: { textId: "note.editPermission", Icon: Pencil },
} as const;

/** An entry of a menu or a select. Those read their children's properties, so this can't be a component. */
export function permissionItem(text: Text, permission: MemberPermission, checked: boolean, onClick?: () => void) {
  const { textId, Icon } = PERMISSION_LOOKS[permission];
  return (
    <MenuItem key={permission} value={permission} sx={{ gap: 1 }} onClick={onClick}>
      <Icon size={16} />
      {text(textId)}
      <Check size={16} style={{ marginLeft: "auto", visibility: checked ? "visible" : "hidden" }} />
    </MenuItem>
  );
}

interface MemberProps {
  member: MemberEntity;
  onChangePermission: (memberId: string, permission: MemberPermission) => void;
}

function MemberPermissionSelect({ member, onChangePermission }: MemberProps) {
  const text = useText();
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const { textId, Icon } = PERMISSION_LOOKS[member.permission];
  return (
    <>
      <PanelIconButton labelId={textId} aria-haspopup="menu" onClick={(event) => setAnchor(event.currentTarget)}>
        <Icon />
      </PanelIconButton>
      <PanelMenu anchorEl={anchor} onClose={() => setAnchor(null)}>
        {PERMISSIONS.map((value) =>
          permissionItem(text, value, value === member.permission, () => onChangePermission(member.memberId, value)),
        )}
      </PanelMenu>
    </>
  );
}

/** A collaborator's picture, name and permission, for a `PanelRow`. */
export function MemberCells(props: MemberProps) {
  const { memberGuid, memberId, name } = props.member;
  return (
    <>
      <MemberAvatar userGuid={memberGuid} name={name} size={32} />
      <span className="grow" style={{ lineHeight: "44px" }} title={name === memberId ? name : `${name} (${memberId})`}>
        {name}
      </span>
      <MemberPermissionSelect {...props} />
    </>
  );
}
