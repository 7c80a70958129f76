import type { PopoverPosition } from "@mui/material/Popover";
import { styled } from "@mui/material/styles";
import { useEffect, useRef, useState } from "react";
import { OrvInput } from "../../uikit/controls/OrvInput.tsx";
import { DialogButton, DialogFooter, DialogTitle } from "../../uikit/dialogs/dialogKit.tsx";
import { FieldError } from "../../uikit/inputs/FieldError.tsx";
import { describeFailure } from "../../uikit/notices/describeFailure.ts";
import { PlacePopover } from "./PlacePopover.tsx";

const Field = styled(OrvInput)({ marginTop: 12 });
const Footer = styled(DialogFooter)({ marginTop: 16 });

interface NamePopoverProps {
  id: string;
  title: string;
  anchorPosition: PopoverPosition;
  /** Why the trimmed name is refused, or "". */
  verify: (name: string) => string;
  /** The popover closes after it. A rejection is shown under the field instead. */
  onSubmit: (name: string) => Promise<void>;
  onClose: () => void;
}

function NameForm({ title, verify, onSubmit, onClose }: NamePopoverProps) {
  const field = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState("");
  const [error, setError] = useState("");
  const [busy, setBusy] = useState(false);
  const name = typed.trim();
  useEffect(() => field.current?.focus(), []);

  const submit = async () => {
    // The name is checked again, because a sync may have brought its like.
    const refusal = verify(name);
    setError(refusal);
    if (!name || refusal || busy) return;
    setBusy(true);
    await onSubmit(name).then(onClose, (err: unknown) => setError(describeFailure(err)));
    setBusy(false);
  };

  return (
    <>
      <DialogTitle title={title} />
      <Field
        inputRef={field}
        inputProps={{ "aria-label": title }}
        value={typed}
        error={!!error}
        onChange={({ target: { value } }) => {
          setTyped(value);
          setError(verify(value.trim()));
        }}
        onEnterInput={(event) => {
          event.preventDefault();
          event.stopPropagation();
          void submit();
        }}
      />
      {error && <FieldError role="alert">{error}</FieldError>}
      <Footer>
        <DialogButton id="button.create" disabled={!name || !!error} loading={busy} onClick={() => void submit()} />
      </Footer>
    </>
  );
}

/** Asks for the name of something new. */
export function NamePopover(props: NamePopoverProps) {
  return (
    <PlacePopover
      id={props.id}
      label={props.title}
      width={300}
      anchorPosition={props.anchorPosition}
      onClose={props.onClose}
    >
      <NameForm {...props} />
    </PlacePopover>
  );
}
