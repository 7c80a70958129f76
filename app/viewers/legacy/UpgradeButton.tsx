import IconButton from "@mui/material/IconButton";
import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { NoteType } from "../../store/notes/noteKinds.ts";
import { LightTooltip } from "../../uikit/feedback/LightTooltip.tsx";
import { MarkdownAnimation } from "../../uikit/icons/MarkdownAnimation.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import { convertMarkdownToLite } from "../lite/convertMarkdownToLite.tsx";
import type { LegacyView } from "./LegacyView.ts";

async function upgrade(view: LegacyView): Promise<void> {
  // The conversion reads the stored page.
  if (!(await view.save())) return;
  const source = view.noteType === NoteType.NormalMarkdown ? await view.ask("getMarkdownSrc") : undefined;
  await convertMarkdownToLite(view.store, await view.body.docApi.getDoc(view.props.note.docGuid), source);
}

/** Turns the legacy note into a lite Markdown note. */
export function UpgradeButton({ view }: { view: LegacyView }) {
  const text = useText();
  const [isRunning, setRunning] = useState(false);
  const start = () => {
    if (isRunning) return;
    setRunning(true);
    toastOnError(upgrade(view).finally(() => setRunning(false)));
  };
  const tip = (
    <>
      <strong>{text("message.upgradeToLiteMarkdown")}</strong>
      <br />
      {text("message.upgradeToLiteMarkdownDetails")}
    </>
  );
  return (
    <LightTooltip title={tip} placement="right">
      <IconButton
        sx={{ padding: 0, margin: "-4px" }}
        aria-label={text("message.upgradeToLiteMarkdown")}
        onClick={start}
      >
        <MarkdownAnimation size={24} loop={4} />
      </IconButton>
    </LightTooltip>
  );
}
