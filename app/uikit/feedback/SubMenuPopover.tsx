import CircularProgress from "@mui/material/CircularProgress";
import MenuItem from "@mui/material/MenuItem";
import MenuList from "@mui/material/MenuList";
import { styled } from "@mui/material/styles";
import { ChevronRight } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { PopoverInfo, type PopoverInfoHandle } from "./PopoverInfo.tsx";

const Trigger = styled(PopoverInfo)(({ theme }) => ({
  "& .popover-anchor": { justifyContent: "space-between", gap: 16, paddingRight: 4 },
  "&.opened .popover-anchor": { backgroundColor: theme.backgroundColor.leftPaneDialogButtonActive },
}));

interface SubMenuPopoverProps {
  formatId: MessageId;
  /** Whether the menu that holds this entry is open. */
  rootOpen: boolean;
  /** One of its entries is at work, which is to be seen after the pointer has left them, too. */
  busy?: boolean;
  paperClassName?: string;
  children: ReactNode;
}

/** A menu entry whose own entries stand beside it while it is pointed at. */
export function SubMenuPopover({ formatId, rootOpen, busy, paperClassName, children }: SubMenuPopoverProps) {
  const text = useText();
  const popover = useRef<PopoverInfoHandle>(null);
  useEffect(() => {
    if (!rootOpen) popover.current?.hide();
  }, [rootOpen]);

  const trigger = useRef<HTMLLIElement>(null);
  const [entered, setEntered] = useState(false);
  const handleEntryKey = (event: KeyboardEvent) => {
    if (event.key === "ArrowLeft") trigger.current?.focus();
    // The outer menu would move its focus too; only the keys that close it may reach it.
    if (event.key !== "Escape" && event.key !== "Tab") event.stopPropagation();
  };

  return (
    <Trigger
      ref={popover}
      placement="right-start"
      openedClassName="opened"
      paperClassName={paperClassName}
      detailContent={
        <section aria-label={text(formatId)}>
          <MenuList autoFocusItem={entered} onKeyDown={handleEntryKey}>
            {children}
          </MenuList>
        </section>
      }
    >
      <MenuItem
        ref={trigger}
        className="popover-anchor"
        aria-haspopup="menu"
        onFocus={() => setEntered(false)}
        onKeyDown={({ key }) => setEntered(key === "ArrowRight" || key === "Enter")}
      >
        {text(formatId)}
        {busy ? <CircularProgress aria-hidden size={16} /> : <ChevronRight size={21} strokeWidth={1.25} />}
      </MenuItem>
    </Trigger>
  );
}
