import Menu from "@mui/material/Menu";
import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { X } from "lucide-react";
import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { classNames } from "../../uikit/classNames.ts";

const SCROLL_DELAY_MS = 50;
const MIDDLE_BUTTON = 1;

const Tab = styled("div")(({ theme }) => ({
  display: "flex",
  flex: "0 1 160px",
  alignItems: "center",
  gap: 6,
  boxSizing: "border-box",
  minWidth: 72,
  height: 32,
  padding: "0 6px 0 10px",
  borderRadius: 8,
  color: theme.color.noteListSecondary,
  fontSize: 13,
  cursor: "default",
  userSelect: "none",
  "&:hover, &.active": { backgroundColor: theme.backgroundColor.hoverTab },
  "&.active": { minWidth: 120, color: theme.color.baseText },
  "&:focus-visible": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: -2 },
  "& > svg": { flex: "none" },
  "& > .tab-name": { flex: 1, overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
  "& > .tab-close": {
    display: "none",
    flex: "none",
    placeItems: "center",
    width: 16,
    height: 16,
    borderRadius: 4,
    "&:hover": { backgroundColor: theme.backgroundColor.systemButtonHover },
  },
  // The name has its room until then.
  "&:hover > .tab-close, &.active > .tab-close": { display: "grid" },
  // In a full row the name needs the room.
  containerType: "inline-size",
  "@container (width < 104px)": { "& > .lucide-file-text, &:not(.active) > .tab-close": { display: "none" } },
}));

interface TabButtonProps {
  active: boolean;
  pinned: boolean;
  children: ReactNode;
  onChange: () => void;
  onClose: () => void;
  onPin: () => void;
  onCloseOther: () => void;
  onCloseLeft: () => void;
  onCloseRight: () => void;
}

/** Unlike `scrollIntoView`, which on a phone would also push the list on show aside. */
function scrollRowTo(tab: Element): void {
  const row = tab.parentElement;
  if (!row) return;
  const view = row.getBoundingClientRect();
  const { left, right } = tab.getBoundingClientRect();
  row.scrollLeft += Math.min(left - view.left, 0) + Math.max(right - view.right, 0);
}

/** One tab of the strip, with its menu. */
export function TabButton({ active, pinned, children, ...actions }: TabButtonProps) {
  const text = useText();
  const element = useRef<HTMLDivElement>(null);
  const [menuAnchor, setMenuAnchor] = useState<HTMLElement | null>(null);

  useEffect(() => {
    if (!active) return undefined;
    const timer = setTimeout(() => element.current && scrollRowTo(element.current), SCROLL_DELAY_MS);
    return () => clearTimeout(timer);
  }, [active]);

  // It would start the browser's scrolling by pointer.
  const refuseMiddleButton = (event: MouseEvent) => event.button === MIDDLE_BUTTON && event.preventDefault();
  // The caret may go to a note, which must not get the key as well. So a held Delete acts only when it is let go.
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    event.preventDefault();
    actions.onChange();
  };
  const handleKeyUp = ({ key }: KeyboardEvent) => key === "Delete" && actions.onClose();
  const entry = (label: string, action: () => void, disabled = false) => (
    <MenuItem
      disabled={disabled}
      onClick={() => {
        setMenuAnchor(null);
        action();
      }}
    >
      {label}
    </MenuItem>
  );

  return (
    <>
      <Tab
        ref={element}
        role="tab"
        aria-selected={active}
        tabIndex={active ? 0 : -1}
        className={classNames(active && "active")}
        onClick={actions.onChange}
        onDoubleClick={actions.onClose}
        onMouseDown={refuseMiddleButton}
        onAuxClick={({ button }) => button === MIDDLE_BUTTON && actions.onClose()}
        onKeyDown={handleKeyDown}
        onKeyUp={handleKeyUp}
        onContextMenu={(event) => {
          event.preventDefault();
          setMenuAnchor(event.currentTarget);
        }}
      >
        {children}
        {!pinned && (
          // No button: a tab can hold none. The keyboard has Delete, Ctrl+W and the menu.
          <span
            aria-hidden
            className="tab-close"
            title={text("menu.closeCurrentTab")}
            onClick={(event) => {
              event.stopPropagation();
              actions.onClose();
            }}
            onDoubleClick={(event) => event.stopPropagation()}
          >
            <X size={12} />
          </span>
        )}
      </Tab>
      {menuAnchor && (
        <Menu
          open
          anchorEl={menuAnchor}
          anchorOrigin={{ vertical: "bottom", horizontal: "center" }}
          transformOrigin={{ vertical: "top", horizontal: "center" }}
          onClose={() => setMenuAnchor(null)}
        >
          {entry(text(pinned ? "menu.unPinCurrentTab" : "menu.pinCurrentTab"), actions.onPin)}
          {entry(text("menu.closeCurrentTab"), actions.onClose, pinned)}
          {entry(text("menu.closeOtherTabs"), actions.onCloseOther)}
          {entry(text("menu.closeLeftTabs"), actions.onCloseLeft)}
          {entry(text("menu.closeRightTabs"), actions.onCloseRight)}
        </Menu>
      )}
    </>
  );
}
