import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { CircleX } from "lucide-react";
import { type FocusEvent, type KeyboardEvent, type MouseEvent, useState } from "react";
import { useText } from "../texts/useText.ts";
import { isComposingKey } from "../uikit/controls/isComposingKey.ts";
import { OrvInput } from "../uikit/controls/OrvInput.tsx";
import { SettingButton } from "../uikit/dialogs/settingKit.tsx";

const Row = styled("div")({
  display: "flex",
  flex: 1,
  gap: 8,
  maxWidth: 300,
  "& > :first-of-type": { flex: 1, minWidth: 0 },
});

/** Not every browser gives a clicked button the focus, and losing it would end the editing before the click. */
const keepFocus = (event: MouseEvent) => event.target instanceof HTMLInputElement || event.preventDefault();

interface InlineNameEditorProps {
  label: string;
  name: string;
  /** Gets the trimmed text. After a failure the editor stays, marked as in error. */
  onCommit: (name: string) => Promise<unknown>;
  onFailure: (failure: unknown) => void;
  onClose: () => void;
}

/** An input in the place of a name. Escape, or leaving it, ends the editing without saving. */
export function InlineNameEditor({ label, name, onCommit, onFailure, onClose }: InlineNameEditorProps) {
  const text = useText();
  const [value, setValue] = useState(name);
  const [state, setState] = useState<"typing" | "busy" | "failed">("typing");
  const trimmed = value.trim();

  const commit = () => {
    if (!trimmed || state === "busy") return;
    setState("busy");
    onCommit(trimmed).then(onClose, (failure: unknown) => {
      setState("failed");
      onFailure(failure);
    });
  };
  const closeOnEscape = (event: KeyboardEvent) => {
    if (event.key !== "Escape" || isComposingKey(event)) return;
    event.stopPropagation();
    onClose();
  };
  const closeOnLeaving = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget) && document.hasFocus()) onClose();
  };

  return (
    <Row onKeyDown={closeOnEscape} onBlur={closeOnLeaving} onMouseDown={keepFocus}>
      <OrvInput
        autoFocus
        placeholder={label}
        value={value}
        error={state === "failed"}
        endAdornment={
          <IconButton aria-label={text("input.clear")} size="small" sx={{ padding: 0 }} onClick={() => setValue("")}>
            <CircleX size={16} />
          </IconButton>
        }
        onChange={({ target }) => {
          setValue(target.value);
          if (state === "failed") setState("typing");
        }}
        onEnterInput={commit}
      />
      <SettingButton
        fullWidth={false}
        id="setting.ok"
        disabled={!trimmed}
        loading={state === "busy"}
        onClick={commit}
      />
    </Row>
  );
}
