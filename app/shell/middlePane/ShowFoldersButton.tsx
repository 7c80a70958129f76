import IconButton from "@mui/material/IconButton";
import { Menu } from "lucide-react";
import { PaneType, toggleActivePane } from "../../store/eventBus.ts";
import { useText } from "../../texts/useText.ts";

/** On a phone, the way from the note list to the pane on its left. */
export function ShowFoldersButton() {
  const text = useText();
  if (!window.orvApp.isMobile) return null;
  return (
    <IconButton aria-label={text("noteList.showFolders")} onClick={() => toggleActivePane(PaneType.GROUP_LIST)}>
      <Menu size={20} />
    </IconButton>
  );
}
