import type { TooltipProps } from "@mui/material/Tooltip";
import type { ReactNode } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";

export interface Tip {
  mainTipId: MessageId;
  /** For the main tip's "{shortcut}", in the editor's notation, such as "CtrlOrCmd+E". */
  shortcut?: string;
  subTipId?: MessageId;
}

/** The main tip, with its shortcut as this platform writes it. It is also the tool's spoken name. */
export function useTipText({ mainTipId, shortcut }: Tip): string {
  return useText()(mainTipId, {
    shortcut: shortcut ? window.Brindle.keyboardTypes.shortcutToDisplayText(shortcut) : "",
  });
}

export function ToolbarTooltip({
  placement = "top",
  children,
  ...tip
}: Tip & { placement?: TooltipProps["placement"]; children: ReactNode }) {
  const text = useText();
  const title = (
    <div style={{ display: "grid", gap: 4, fontSize: 12 }}>
      <span>{useTipText(tip)}</span>
      {tip.subTipId && <span>{text(tip.subTipId)}</span>}
    </div>
  );
  return (
    <StyledTooltip
      title={title}
      placement={placement}
      arrow
      describeChild
      disableInteractive
      disableFocusListener
      disableTouchListener
    >
      {/* A disabled button tells its tooltip of no pointer. */}
      <div>{children}</div>
    </StyledTooltip>
  );
}
