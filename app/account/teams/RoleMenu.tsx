import Divider from "@mui/material/Divider";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { useText } from "../../texts/useText.ts";
import { Authority, type RoleFamily, roleText } from "./Authority.ts";
import { Tip } from "./teamControls.tsx";

interface RoleMenuProps {
  anchor: HTMLElement;
  family: RoleFamily;
  /** The role to mark. */
  current?: number;
  onRole: (role: number) => void;
  onRemove: () => void;
  onClose: () => void;
}

/** The roles that members can be given, each with what it allows, and their removal. */
export function RoleMenu({ anchor, family, current, onRole, onRemove, onClose }: RoleMenuProps) {
  const text = useText();
  return (
    <Menu open anchorEl={anchor} onClose={onClose}>
      {Authority[family === "team" ? "biz" : "group"].codeList.map((code) => (
        <MenuItem key={code} selected={code === current} sx={{ display: "block" }} onClick={() => onRole(code)}>
          {roleText(text, family, code)}
          <Tip style={{ margin: 0 }}>{roleText(text, family, code, "roleIntro")}</Tip>
        </MenuItem>
      ))}
      <Divider />
      <MenuItem sx={(theme) => ({ color: theme.color.error })} onClick={onRemove}>
        {text(`${family}.delete.user`)}
      </MenuItem>
    </Menu>
  );
}
