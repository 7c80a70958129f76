import ButtonBase from "@mui/material/ButtonBase";
import Popover from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import { ChevronsUpDown } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import type { KbEntity } from "../../../../sdk/index.ts";
import { useText } from "../../../texts/useText.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { useAppStore } from "../../../store/useAppStore.ts";
import { floatingShadow } from "../../../uikit/theme/componentOverrides.ts";
import { GroupList } from "./GroupList.tsx";

const Row = styled(ButtonBase)(({ theme }) => ({
  justifyContent: "space-between",
  gap: 4,
  width: "calc(100% - 4px)",
  height: 28,
  margin: "12px 0 2px 4px",
  padding: "0 9px 0 8px",
  borderRadius: 7,
  color: theme.color.leftPaneSecondary,
  font: "inherit",
  fontSize: 12,
  fontWeight: 600,
  "& span": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "& svg": { flex: "none" },
  "&:hover, &.Mui-focusVisible": {
    color: theme.color.leftPane,
    backgroundColor: theme.backgroundColor.leftPaneSelectedItem,
  },
}));

const Chooser = styled(Popover)({ "& .MuiPopover-paper": { borderRadius: 8, boxShadow: floatingShadow } });

/** Names the current knowledge base and opens the choice of all. */
export const KbSwitcher = observer(function KbSwitcher() {
  const store = useAppStore();
  const text = useText();
  const name = store.isPersonalKb ? text("common.personalNotes") : (store.kb?.kb.name ?? "");
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);

  const choose = async (chosen: KbEntity) => {
    setAnchor(null);
    const user = store.requireUser();
    // The list's record may be from before the base's first sync, and its services would then ask the server.
    const kb = (await user.kbApi.getKb(chosen.kbGuid)) ?? chosen;
    if (store.user === user) await store.setCurrentKb(user.getKbService(kb));
  };

  return (
    <>
      <Row
        disableRipple
        aria-label={`${name}, ${text("groups.switch")}`}
        aria-haspopup="dialog"
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        <span>{name}</span>
        <ChevronsUpDown size={14} />
      </Row>
      <Chooser
        open={anchor !== null}
        anchorEl={anchor}
        anchorOrigin={{ vertical: "bottom", horizontal: "left" }}
        slotProps={{ paper: { role: "dialog", "aria-label": text("groups.switch") } }}
        onClose={() => setAnchor(null)}
      >
        <GroupList onKbSelect={(kb) => logFailure(choose(kb), "Failed to switch the knowledge base")} />
      </Chooser>
    </>
  );
});
