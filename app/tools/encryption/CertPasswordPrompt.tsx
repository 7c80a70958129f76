import Popover from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import { useId, useRef, useState } from "react";
import { isCertPassword } from "../../viewkit/certPasswordRules.ts";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import type { InputErrorOptions } from "../../uikit/controls/InputError.tsx";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import {
  buttonColors,
  DialogButton,
  DialogCancelButton,
  DialogFooter,
  DialogTitle,
} from "../../uikit/dialogs/dialogKit.tsx";
import { floatingShadow } from "../../uikit/theme/componentOverrides.ts";

const Card = styled(Popover)({
  "& .MuiPopover-paper": {
    boxSizing: "border-box",
    width: 360,
    padding: 24,
    borderRadius: 12,
    boxShadow: floatingShadow,
  },
});

const Line = styled("label")(({ theme }) => ({
  display: "flex",
  alignItems: "center",
  gap: 12,
  marginTop: 16,
  color: theme.color.dialogContentText,
  "& > div": { flex: 1, minWidth: 0 },
}));

const DangerButton = styled(DialogButton)(({ theme }) => buttonColors("white", theme.backgroundColor.danger));

interface CertPasswordPromptProps {
  open: boolean;
  onClose: (event: object, reason: "ok" | "backdropClick" | "escapeKeyDown") => void;
  anchorPosition: { left: number; top: number };
  type: "encrypt" | "decrypt";
  /** Names a work that needs the password for something else than changing the protection. */
  titleId?: MessageId;
  /** Does the work. Its failure is shown at the field. */
  callback: (password: string) => Promise<void>;
}

/** Lives only while the popover shows, so that the password is gone with it. */
function PasswordForm({
  type,
  titleId,
  callback,
  onClose,
  headingId,
}: CertPasswordPromptProps & { headingId: string }) {
  const text = useText();
  const [password, setPassword] = useState("");
  const [error, setError] = useState<InputErrorOptions>();
  const [busy, setBusy] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const valid = isCertPassword(password);
  const removesProtection = type === "decrypt" && !titleId;
  const actionId = titleId ?? `note.handle.${type}`;
  const MainButton = removesProtection ? DangerButton : DialogButton;

  const submit = async () => {
    if (busy || !valid) return;
    setBusy(true);
    try {
      await callback(password);
      onClose({}, "ok");
    } catch (failure) {
      setError({ helperText: describeFailure(failure) });
      field.current?.focus();
      field.current?.select();
    } finally {
      setBusy(false);
    }
  };

  return (
    <>
      <DialogTitle elementId={headingId} id={actionId} />
      <Line>
        {text("label.cert.password")}
        <OrvInput
          autoFocus
          type="password"
          inputRef={field}
          value={password}
          error={!!error}
          options={error}
          onChange={({ target }) => {
            setPassword(target.value);
            setError(undefined);
          }}
          onEnterInput={() => void submit()}
        />
      </Line>
      <DialogFooter>
        <DialogCancelButton
          id={removesProtection ? "dialog.close" : "dialog.cancel"}
          onClick={() => onClose({}, "ok")}
        />
        <MainButton id={actionId} disabled={!valid} loading={busy} onClick={() => void submit()} />
      </DialogFooter>
    </>
  );
}

/** Asks for the password of the knowledge base's certificate, and runs a work with it. */
export function CertPasswordPrompt(props: CertPasswordPromptProps) {
  const headingId = useId();
  return (
    <Card
      id="get-cert-password-dialog"
      open={props.open}
      anchorReference="anchorPosition"
      anchorPosition={props.anchorPosition}
      slotProps={{ paper: { role: "dialog", "aria-labelledby": headingId } }}
      onClose={props.onClose}
    >
      <PasswordForm {...props} headingId={headingId} />
    </Card>
  );
}
