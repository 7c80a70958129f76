import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { Ellipsis } from "lucide-react";
import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { TemplateIconButton } from "./StarButton.tsx";

/** A button that opens the actions on a custom template. */
export function TemplateMenu({ onEdit, onDelete }: { onEdit?: () => void; onDelete: () => void }) {
  const text = useText();
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const closingFor = (action: () => void) => () => {
    setAnchor(null);
    action();
  };
  return (
    <>
      <TemplateIconButton
        aria-label={text("common.more")}
        aria-haspopup="menu"
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        <Ellipsis size={18} />
      </TemplateIconButton>
      <Menu id="template-action-menu" anchorEl={anchor} open={anchor !== null} onClose={() => setAnchor(null)}>
        {onEdit && <MenuItem onClick={closingFor(onEdit)}>{text("template.edit")}</MenuItem>}
        <MenuItem onClick={closingFor(onDelete)}>{text("template.delete")}</MenuItem>
      </Menu>
    </>
  );
}
