import Collapse from "@mui/material/Collapse";
import { styled } from "@mui/material/styles";
import { CircleAlert } from "lucide-react";
import { type EventMessageEntity, OrvSdkError } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { classNames } from "../classNames.ts";
import { TextButton } from "../controls/TextButton.tsx";
import { describeFailure } from "../notices/describeFailure.ts";
import { toast, toastOnError } from "../notices/toast.ts";
import { DetailsToggle } from "./DetailsToggle.tsx";

const Panel = styled("div")(({ theme }) => ({
  fontSize: 14,
  "& .summary": { display: "flex", alignItems: "center", gap: 8, minHeight: 24 },
  "& .summary > svg": { flex: "none", margin: 3, color: theme.color.snackbarErrorIcon },
  "& .summary > span": { minWidth: 0, overflowWrap: "anywhere" },
  "& .errors": {
    maxWidth: 260,
    maxHeight: 280,
    marginTop: 8,
    overflow: "auto",
    scrollbarWidth: "thin",
    userSelect: "text",
  },
  "& .message": { color: theme.color.error, overflowWrap: "anywhere" },
  "& pre": { margin: "2px 0 8px", color: theme.color.infoText, fontSize: 12, whiteSpace: "pre-wrap" },
  "& .copy": { display: "grid", placeItems: "center", height: 24, marginTop: 6, color: theme.color.primaryActive },
  "& .copy.divided": { height: 40, marginTop: 8, borderBottom: "1px solid #C0D2EB" },
}));

interface SyncErrorPanelProps {
  id: string;
  message: string;
  /** The worker's notices, each with the failure in `data.err`. */
  errors: readonly EventMessageEntity[];
  /** Errors of the personal knowledge base go without its name. */
  isPersonal?: boolean;
  expanded: boolean;
  onExpandChange: (id: string, expanded: boolean) => void;
  showDivider?: boolean;
  withErrorIcon?: boolean;
  messageClassName?: string;
}

/**
 * A stack trace would only tell where the page received the failure; its own message and codes tell support what it was.
 */
function describe({ data: { err, kbGuid, kbName, docGuid, title } }: EventMessageEntity) {
  return {
    key: docGuid ?? kbGuid,
    name: title || kbName,
    msg: err?.msg ?? "",
    reason: err ? describeFailure(new OrvSdkError(err.code, err.msg, err.extern)) : "",
    codes: [err?.code, err?.extern].filter(Boolean).join(" "),
  };
}

/** The failures of a sync, folded under one line. */
export function SyncErrorPanel({ id, message, expanded, ...props }: SyncErrorPanelProps) {
  const text = useText();
  const errors = props.errors.map(describe);

  const copy = async () => {
    const lines = errors.map(({ msg, codes }) => `ErrorMessage:${msg}\n${codes}\n`);
    await navigator.clipboard.writeText(`ErrorIn:${message}\n${lines.join("")}`);
    void toast.success(text("setting.copySuccess"));
  };

  return (
    <Panel>
      <div className="summary">
        {props.withErrorIcon && <CircleAlert size={18} />}
        <span className={props.messageClassName}>{message}</span>
        <DetailsToggle expanded={expanded} onChange={(next) => props.onExpandChange(id, next)} />
      </div>
      <Collapse in={expanded} unmountOnExit>
        <div className="errors">
          {errors.map(({ key, name, reason, codes }, index) => (
            <div key={key ?? index}>
              <div className="message">{props.isPersonal || !name ? reason : `${name}: ${reason}`}</div>
              <pre>{codes}</pre>
            </div>
          ))}
        </div>
        <div className={classNames("copy", props.showDivider && "divided")}>
          <TextButton onClick={() => toastOnError(copy())}>{text("error.copy")}</TextButton>
        </div>
      </Collapse>
    </Panel>
  );
}
