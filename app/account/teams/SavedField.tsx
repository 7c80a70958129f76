import { useState } from "react";
import type { MessageId } from "../../texts/AppMessages.ts";
import { useText } from "../../texts/useText.ts";
import { useAppStore } from "../../store/useAppStore.ts";
import { ConfirmInput } from "../../uikit/inputs/ConfirmInput.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { refreshSidebarList } from "./refreshSidebarList.ts";
import { Field } from "./teamControls.tsx";

interface SavedFieldProps {
  labelId: MessageId;
  saved: string;
  onSave: (value: string) => Promise<unknown>;
}

/** A setting of a team or group that is sent by itself, with its confirm button or with Enter. */
export function SavedField({ labelId, saved, onSave }: SavedFieldProps) {
  const store = useAppStore();
  const text = useText();
  const [typed, setTyped] = useState<string>();
  const value = typed ?? saved;

  const save = () => {
    const saving = onSave(value).then(() => refreshSidebarList(store));
    toastOnError(saving);
    return saving;
  };

  return (
    <Field labelId={labelId}>
      <ConfirmInput
        value={value}
        inputProps={{ "aria-label": text(labelId) }}
        position={{ top: 1, right: -70 }}
        onChange={({ target }) => setTyped(target.value)}
        onEnterInput={({ target }) => {
          if (target instanceof HTMLElement) target.blur();
          void save();
        }}
        onConfirm={save}
      />
    </Field>
  );
}
