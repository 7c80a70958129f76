import { styled } from "@mui/material/styles";
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import type { InputErrorOptions } from "../controls/InputError.tsx";
import { isComposingKey } from "../controls/isComposingKey.ts";
import { OrvInput, type OrvInputProps } from "../controls/OrvInput.tsx";
import { SettingDialog } from "./SettingDialog.tsx";
import { SettingButton } from "./settingKit.tsx";

const Fields = styled("div")({ display: "grid", gridTemplateColumns: "minmax(0, 1fr)", gap: 12 });

interface FormDialogProps {
  titleId: MessageId;
  /** The button's label, where it is not "Ok". */
  commitId?: MessageId;
  canCommit: boolean;
  /** The dialog is busy until this has ended. It shows its own failure. */
  onCommit: () => Promise<unknown>;
  onClose: () => void;
  children: ReactNode;
}

/** A column of fields that Enter or the button commits. Mount it only while it is open: passwords go with it. */
export function FormDialog({ titleId, commitId, canCommit, onCommit, onClose, children }: FormDialogProps) {
  const [busy, setBusy] = useState(false);
  const fields = useRef<HTMLDivElement>(null);

  const commit = () => {
    if (busy || !canCommit) return;
    setBusy(true);
    void onCommit().finally(() => setBusy(false));
  };
  // One goes on in the field that was refused, and the next word replaces a password there.
  useEffect(() => {
    if (busy) return;
    fields.current?.querySelector<HTMLInputElement>("input[aria-invalid=true]")?.focus();
    fields.current?.querySelector<HTMLInputElement>("input[type=password]:focus")?.select();
  }, [busy]);
  const commitOnEnter = (event: KeyboardEvent) => {
    // React also passes on the keys of a dialog that was opened from this one.
    const isOwnField = event.target instanceof HTMLInputElement && event.currentTarget.contains(event.target);
    if (event.key === "Enter" && isOwnField && !isComposingKey(event)) commit();
  };

  return (
    <SettingDialog
      open
      titleId={titleId}
      loading={busy}
      disabledCommitBtn={!canCommit}
      disableFooterButton={commitId !== undefined}
      onCommit={commit}
      onClose={onClose}
    >
      <Fields ref={fields} onKeyDown={commitOnEnter}>
        {children}
        {commitId && <SettingButton fullWidth id={commitId} loading={busy} disabled={!canCommit} onClick={commit} />}
      </Fields>
    </SettingDialog>
  );
}

interface FormFieldProps extends Pick<
  OrvInputProps<never>,
  "type" | "value" | "autoFocus" | "onBlur" | "startAdornment" | "inputProps"
> {
  labelId: MessageId;
  error?: InputErrorOptions;
  onChange: (value: string) => void;
}

export function FormField({ labelId, error, onChange, ...input }: FormFieldProps) {
  const text = useText();
  return (
    <>
      {/* Without a field for the account's name, Chromium writes it into the search box behind the dialog. */}
      {input.inputProps?.autoComplete === "current-password" && <input hidden autoComplete="username" />}
      <OrvInput
        {...input}
        visible
        placeholder={text(labelId)}
        error={error !== undefined}
        options={error}
        onChange={({ target }) => onChange(target.value)}
      />
    </>
  );
}
