import { styled } from "@mui/material/styles";
import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { DialogButton } from "../../uikit/dialogs/dialogKit.tsx";
import { useRequest } from "../../uikit/notices/useRequest.ts";
import { FieldPopover } from "./FieldPopover.tsx";

const Field = styled(OrvInput<never>)({ width: "min(367px, 100vw - 170px)" });

export function isWebAddress(url: string): boolean {
  return /^https?:\/\//i.test(url);
}

interface OriginLinkPopoverProps {
  anchorEl: HTMLElement;
  defaultUrl: string;
  /** An empty address removes the link. The popover closes after it. */
  onSubmit: (url: string) => Promise<void>;
  onClose: () => void;
}

/** Edits the address that a note came from. */
export function OriginLinkPopover({ defaultUrl, onSubmit, ...popover }: OriginLinkPopoverProps) {
  const text = useText();
  const { busy, run } = useRequest();
  const [typed, setTyped] = useState(defaultUrl);
  const [error, setError] = useState("");

  const confirm = () => {
    const url = typed.trim();
    if (url && !isWebAddress(url)) setError(text("error.url.format"));
    else run(() => onSubmit(url).then(popover.onClose));
  };

  return (
    <FieldPopover id="origin-link-popover" titleId="note.originLink" error={error} {...popover}>
      <Field
        autoFocus
        placeholder="http://"
        value={typed}
        error={!!error}
        inputProps={{ "aria-label": text("note.originLink") }}
        onChange={({ target }) => {
          setTyped(target.value);
          setError("");
        }}
        onEnterInput={confirm}
      />
      <DialogButton id="dialog.confirm" loading={busy} onClick={confirm} />
    </FieldPopover>
  );
}
