import Collapse from "@mui/material/Collapse";
import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { X } from "lucide-react";
import { type ReactNode, useState } from "react";
import { toErrorMessage } from "../../../base/index.ts";
import { useText } from "../../texts/useText.ts";
import { DetailsToggle } from "./DetailsToggle.tsx";

const Panel = styled("div")(({ theme }) => ({
  display: "flex",
  flexDirection: "column",
  alignItems: "center",
  justifyContent: "center",
  gap: 12,
  height: "100%",
  fontSize: 14,
  "& .summary": { display: "flex", alignItems: "center", gap: 4 },
  "& .advice": {
    maxWidth: 420,
    margin: 0,
    paddingInline: 24,
    color: theme.color.noteListSecondary,
    textAlign: "center",
    textWrap: "balance",
  },
  "& .details": { maxWidth: 300, color: theme.color.error, overflowWrap: "anywhere", userSelect: "text" },
  "& pre": { maxHeight: 240, overflow: "auto", scrollbarWidth: "thin", fontSize: 12 },
}));

interface ErrorPanelProps {
  message: ReactNode;
  /** What the person can do about it. */
  advice?: string;
  error?: unknown;
  /** The address of a picture. */
  image?: string;
  closable?: boolean;
  onClose?: () => void;
  className?: string;
}

/** Says that something failed, and why on request. */
export function ErrorPanel({ message, advice, error, image, closable, onClose, className }: ErrorPanelProps) {
  const text = useText();
  const [expanded, setExpanded] = useState(false);
  return (
    <Panel className={className}>
      {image && <img src={image} alt="error" />}
      <div className="summary">
        {closable && (
          <IconButton color="inherit" aria-label={text("dialog.close")} onClick={onClose}>
            <X size={16} />
          </IconButton>
        )}
        {message}
        {!!error && <DetailsToggle expanded={expanded} onChange={setExpanded} />}
      </div>
      {advice && <p className="advice">{advice}</p>}
      <Collapse in={expanded} unmountOnExit className="details">
        {toErrorMessage(error)}
        {error instanceof Error && <pre>{error.stack}</pre>}
      </Collapse>
    </Panel>
  );
}
