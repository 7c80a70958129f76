import { styled } from "@mui/material/styles";
import { type ReactNode, useId, useRef, useState } from "react";
import { OrvInput, type OrvInputProps } from "../controls/OrvInput.tsx";
import { DialogFrame } from "../dialogs/DialogFrame.tsx";
import { DialogButton, DialogCancelButton, DialogDetail, DialogFooter, DialogTitle } from "../dialogs/dialogKit.tsx";
import { FieldError } from "./FieldError.tsx";
import { describeFailure } from "../notices/describeFailure.ts";

const Body = styled("div")({ display: "grid", gap: 12, marginTop: 12 });

interface InputDialogProps {
  open: boolean;
  title: ReactNode;
  description?: ReactNode;
  inputProps?: Partial<OrvInputProps<never>>;
  /** A rejection refuses the value, and its message is shown. The caller closes the dialog. */
  onOK: (value: string) => Promise<void>;
  onCancel: () => void;
}

/** Lives only while the dialog shows, so that a password is gone with it. */
function InputForm({
  titleId,
  title,
  description,
  inputProps,
  onOK,
  onCancel,
}: InputDialogProps & { titleId: string }) {
  const [value, setValue] = useState("");
  const [error, setError] = useState("");
  const [busy, setBusy] = useState(false);
  const field = useRef<HTMLInputElement>(null);

  const submit = async () => {
    if (busy) return;
    setBusy(true);
    await onOK(value).catch((err: unknown) => {
      setError(describeFailure(err));
      field.current?.focus();
      field.current?.select();
    });
    setBusy(false);
  };

  return (
    <>
      <DialogTitle elementId={titleId} title={title} />
      <Body>
        {description && <DialogDetail content={description} />}
        <OrvInput
          inputProps={{ "aria-labelledby": titleId }}
          {...inputProps}
          inputRef={field}
          value={value}
          error={!!error}
          onChange={(event) => {
            setValue(event.target.value);
            setError("");
          }}
          onEnterInput={(event) => {
            event.preventDefault();
            void submit();
          }}
        />
      </Body>
      {error && <FieldError role="alert">{error}</FieldError>}
      <DialogFooter>
        <DialogCancelButton id="dialog.cancel" onClick={onCancel} />
        <DialogButton id="common.ok" loading={busy} onClick={() => void submit()} />
      </DialogFooter>
    </>
  );
}

/** Asks for one value. */
export function InputDialog(props: InputDialogProps) {
  const titleId = useId();
  return (
    <DialogFrame width={400} open={props.open} onClose={props.onCancel} aria-labelledby={titleId}>
      <InputForm {...props} titleId={titleId} />
    </DialogFrame>
  );
}
