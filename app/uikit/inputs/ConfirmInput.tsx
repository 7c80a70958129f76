import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { Check, X } from "lucide-react";
import { type CSSProperties, useState } from "react";
import { Logger } from "../../../base/index.ts";
import { useText } from "../../texts/useText.ts";
import { keepFocus } from "../controls/keepFocus.ts";
import { Loading } from "../controls/Loading.tsx";
import { OrvInput, type OrvInputProps } from "../controls/OrvInput.tsx";

const Wrapper = styled("div")({
  position: "relative",
  "& .buttons": { position: "absolute", zIndex: 1, display: "flex", gap: 4 },
  "& .buttons button": { width: 30, height: 30, borderRadius: 6, color: "#07142A", backgroundColor: "#EEF3F8" },
  "& .buttons .confirm, & .confirm > span": { color: "white", backgroundColor: "#448AFF" },
});

interface ConfirmInputProps<Item> extends OrvInputProps<Item> {
  /** After a failure the buttons stay, for another try. */
  onConfirm?: () => Promise<void>;
  /** Of the buttons, relative to the input. */
  position?: Pick<CSSProperties, "top" | "right" | "bottom" | "left">;
}

/** An input for a value that is saved by itself: while it has the focus, it has a confirm and a cancel button. */
export function ConfirmInput<Item = never>({
  onConfirm,
  position = { right: 0, bottom: -35 },
  ...input
}: ConfirmInputProps<Item>) {
  const text = useText();
  const [shown, setShown] = useState(false);
  const [busy, setBusy] = useState(false);

  const confirm = async () => {
    if (!onConfirm || busy) return;
    setBusy(true);
    try {
      await onConfirm();
      setShown(false);
    } catch (err) {
      Logger.error("confirm input error", { err });
    }
    setBusy(false);
  };

  return (
    <Wrapper
      onFocus={() => setShown(true)}
      onInput={() => setShown(true)}
      onBlur={({ currentTarget, relatedTarget }) => setShown(currentTarget.contains(relatedTarget))}
    >
      <OrvInput {...input} />
      {shown && (
        <div role="presentation" className="buttons" style={position} onMouseDown={keepFocus}>
          <ButtonBase className="confirm" aria-label={text("dialog.confirm")} onClick={() => void confirm()}>
            {busy ? <Loading size={24} /> : <Check size={16} />}
          </ButtonBase>
          <ButtonBase aria-label={text("dialog.cancel")} onClick={() => setShown(false)}>
            <X size={16} />
          </ButtonBase>
        </div>
      )}
    </Wrapper>
  );
}
