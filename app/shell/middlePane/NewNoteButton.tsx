import ButtonBase from "@mui/material/ButtonBase";
import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { ChevronDown, Plus } from "lucide-react";
import { observer } from "mobx-react-lite";
import { type MouseEvent, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { classNames } from "../../uikit/classNames.ts";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { createNewNote, type NewNoteKind } from "./createNewNote.ts";
import { KbPasswordPrompt } from "./KbPasswordPrompt.tsx";

/** Longer than any system lets pass between the clicks of a double click. */
const DOUBLE_CLICK_MS = 1000;

const Parts = styled("div")(({ theme }) => ({
  display: "flex",
  flex: "none",
  gap: 1,
  minWidth: 104,
  height: 32,
  "& button": {
    color: "white",
    backgroundColor: "#2E6FE0",
    font: "inherit",
    fontSize: 13,
    fontWeight: 500,
    whiteSpace: "nowrap",
    "&:hover": { backgroundColor: "#255FC7" },
    "&:disabled": {
      color: theme.color.normalButtonDisabled,
      backgroundColor: theme.backgroundColor.normalButtonDisabled,
    },
    "&.Mui-focusVisible": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: 1 },
  },
  "& .main": { flex: 1, padding: "0 8px 0 12px", borderRadius: "16px 0 0 16px" },
  "& .kinds": { width: 26, paddingRight: 3, borderRadius: "0 16px 16px 0" },
  "&.round": { minWidth: 0, height: 64, "& .kinds": { width: 64, padding: 0, borderRadius: "50%" } },
}));

/** "New Note" with the menu of the kinds of notes; on a phone one round button for that menu. */
export const NewNoteButton = observer(function NewNoteButton(props: { disabled?: boolean; className?: string }) {
  const store = useAppStore();
  const text = useText();
  const { isMobile } = window.orvApp;
  const kb = store.kb?.kb;
  const disabled = props.disabled || !kb;
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);
  const [waitingForPassword, setWaitingForPassword] = useState<NewNoteKind>();
  const lastClicked = useRef(-Infinity);

  const create = (kind: NewNoteKind) => {
    const needsPassword = !!kb?.isEncrypt && !store.getCertPassword(kb.kbGuid);
    // Menu and dialog give the focus back when they close, which mustn't take it from the new note.
    flushSync(() => {
      setMenuAnchor(null);
      setWaitingForPassword(needsPassword ? kind : undefined);
    });
    if (!needsPassword) toastOnError(createNewNote(store, kind));
  };

  /** Many people double-click everything. But the first of two clicks may have gone to a menu, which it closed. */
  const createOnce = ({ detail, timeStamp }: MouseEvent) => {
    const isRepeated = detail > 1 && timeStamp - lastClicked.current < DOUBLE_CLICK_MS;
    lastClicked.current = timeStamp;
    if (!isRepeated) create("collaboration");
  };

  return (
    <>
      <Parts className={classNames(isMobile && "round", props.className)}>
        {!isMobile && (
          <ButtonBase className="main" disabled={disabled} onClick={createOnce}>
            {text("button.new-note")}
          </ButtonBase>
        )}
        <ButtonBase
          className="kinds"
          aria-label={text("button.new-note.kinds")}
          aria-haspopup="menu"
          aria-expanded={!!menuAnchor}
          disabled={disabled}
          onClick={(event: MouseEvent<HTMLElement>) => setMenuAnchor(event.currentTarget.parentElement)}
        >
          {isMobile ? <Plus size={28} /> : <ChevronDown size={14} />}
        </ButtonBase>
      </Parts>
      <Menu id="new-note-button-menu" open={!!menuAnchor} anchorEl={menuAnchor} onClose={() => setMenuAnchor(null)}>
        <MenuItem onClick={() => create("collaboration")}>{text("menu.newNote")}</MenuItem>
        <MenuItem onClick={() => create("outline")}>{text("menu.newOutlineNote")}</MenuItem>
      </Menu>
      {kb && waitingForPassword && (
        <KbPasswordPrompt
          open
          kb={kb}
          onOK={() => create(waitingForPassword)}
          onCancel={() => setWaitingForPassword(undefined)}
        />
      )}
    </>
  );
});
