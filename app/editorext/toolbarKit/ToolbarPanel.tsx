import Drawer from "@mui/material/Drawer";
import Popover from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { commandKeyOf } from "../../../base/index.ts";
import { isTextFocused } from "../../viewkit/isTextFocused.ts";

const Inset = styled("div")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  boxSizing: "border-box",
  padding: "20px 16px",
  overflow: "hidden auto",
  scrollbarWidth: "thin",
  color: theme.color.baseText,
  backgroundColor: theme.backgroundColor.rightPaneToolbar,
}));

/** The toolbar lies over the right edge of the side pane. */
const Docked = styled(Inset)(({ theme }) => ({
  height: "100%",
  paddingTop: 12,
  paddingRight: 52,
  backgroundColor: theme.backgroundColor.rightPane,
}));

const Sheet = styled(Popover)(({ theme }) => ({
  "& .MuiPopover-paper": { borderRadius: 8, boxShadow: `0 3px 20px ${theme.boxShadowColor.modal}` },
}));

/** A panel is open for as long as it is mounted. */
export interface PanelProps {
  /** It stands in the tab's side pane. */
  fixed?: boolean;
  /** The toolbar that a popover opens beside. */
  anchorEl?: HTMLElement | null;
  onClose?: () => void;
}

interface PanelFrameProps extends PanelProps {
  /** Spoken name of the panel. */
  label: string;
  width?: number;
  /** It does not act on the caret, so the keyboard goes to it. */
  takesFocus?: boolean;
  zIndex?: number;
  children: ReactNode;
}

/** The tool that a panel's backdrop covers there, unless it is the one that has opened the panel. */
function toolBeneath(toolbar: HTMLElement, { clientX, clientY }: MouseEvent) {
  const icon = document.elementsFromPoint(clientX, clientY).find((element) => toolbar.contains(element));
  return icon?.closest<HTMLElement>("button:not([aria-pressed=true])");
}

/** A panel to the left of the toolbar. Somebody who is writing keeps the caret, since the panel acts on it. */
function ToolbarModal({ anchorEl, label, width = 240, takesFocus, zIndex, onClose, children }: PanelFrameProps) {
  const [isWriting] = useState(() => !takesFocus && isTextFocused());
  const sheet = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const closeOnKey = (event: KeyboardEvent) => {
      // Windows reports AltGr as Ctrl and Alt, and some write "€" with the key E.
      const isCommand = (event.ctrlKey || event.metaKey) && !event.getModifierState("AltGraph");
      // Find and replace open in the same place. Their keys go on to the note, unless something is being written here.
      if (!takesFocus && isCommand && /^[fh]$/.test(commandKeyOf(event))) return onClose?.();
      // Another mode closes the panel. It does so before, or its end would take the focus from who begins to write.
      const isWritten = event.target instanceof HTMLElement && event.target.isContentEditable;
      if (isCommand && !isWritten && commandKeyOf(event) === "e") return onClose?.();
      if (event.key !== "Escape" || event.isComposing) return;
      // A menu or dialog that the panel has opened closes first.
      const modal = event.target instanceof Element && event.target.closest(".MuiModal-root");
      if (modal && modal !== sheet.current) return;
      // So does the list of an editor in it. A key that the editor leaves alone reaches the sheet.
      if (modal && event.target instanceof HTMLElement && event.target.isContentEditable) return;
      event.preventDefault();
      event.stopPropagation();
      onClose?.();
    };
    window.addEventListener("keydown", closeOnKey, true);
    return () => window.removeEventListener("keydown", closeOnKey, true);
  }, [takesFocus, onClose]);

  return (
    <Sheet
      open
      ref={sheet}
      style={{ zIndex }}
      anchorEl={anchorEl}
      anchorOrigin={{ vertical: "top", horizontal: -8 }}
      transformOrigin={{ vertical: "top", horizontal: "right" }}
      transitionDuration={150}
      disableAutoFocus={isWriting}
      disableEnforceFocus
      disableScrollLock
      slotProps={{
        paper: { role: "dialog", "aria-label": label },
        backdrop: { onMouseDown: (event) => event.preventDefault() },
      }}
      onClose={(event: MouseEvent, reason) => {
        const tool = anchorEl && reason === "backdropClick" && toolBeneath(anchorEl, event);
        // The panel gives the focus back first, or it would take it from who begins to write.
        flushSync(() => onClose?.());
        if (tool) tool.click();
      }}
    >
      <Inset style={{ width, minHeight: "min(480px, 100vh - 100px)", maxHeight: "min(800px, 100vh - 100px)" }}>
        {children}
      </Inset>
    </Sheet>
  );
}

function ToolbarDrawer({ label, width, zIndex, onClose, children }: PanelFrameProps) {
  return (
    <Drawer open anchor="right" style={{ zIndex }} slotProps={{ paper: { "aria-label": label } }} onClose={onClose}>
      <Inset style={{ width: width ?? "75vw", maxWidth: "85vw", height: "100%" }}>{children}</Inset>
    </Drawer>
  );
}

/** The form that a panel takes: a drawer on a phone, in place when it is pinned, else a popover. */
export function ToolbarPanel({ fixed, ...frame }: PanelFrameProps) {
  if (window.orvApp.isMobile) return <ToolbarDrawer {...frame} />;
  if (!fixed) return <ToolbarModal {...frame} />;
  return (
    <Docked role="region" aria-label={frame.label}>
      {frame.children}
    </Docked>
  );
}
