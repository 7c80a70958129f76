import Dialog from "@mui/material/Dialog";
import { styled } from "@mui/material/styles";
import { FilePen } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useEffect, useReducer, useState } from "react";
import { formatBytes } from "../../store/files/formatBytes.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import { useText } from "../../texts/useText.ts";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";
import type { OutsideEdit } from "./fileRequests.ts";

const REDRAW_MS = 1000;

const Column = styled("div")({
  display: "grid",
  justifyItems: "center",
  gap: 12,
  width: 300,
  padding: 32,
  fontSize: 14,
  textAlign: "center",
  overflowWrap: "anywhere",
  "& > svg": { opacity: 0.4 },
});

/** Stays over the window while a file is out with another program. Only its two buttons close it. */
export const WatchFileDialog = observer(function WatchFileDialog({ edit }: { edit: OutsideEdit }) {
  const { fileName, latest, changedMs, isChanged } = edit;
  const text = useText();
  const [isFinishing, setFinishing] = useState(false);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const timer = setInterval(redraw, REDRAW_MS);
    return () => clearInterval(timer);
  }, []);

  const finish = () => {
    setFinishing(true);
    toastOnError(edit.finish().finally(() => setFinishing(false)));
  };
  const time = fromNowString(text, changedMs, { toSeconds: true });
  const title = text("watchFile.editingFile", { fileName });
  return (
    <Dialog open hideBackdrop slotProps={{ paper: { "aria-label": title } }}>
      <Column>
        <FilePen size={120} strokeWidth={0.75} />
        <b>{title}</b>
        <div>
          {isChanged
            ? text("watchFile.modifiedAndSize", { time, size: formatBytes(latest.size) })
            : text("watchFile.noChanges")}
        </div>
        <NormalButton disabled={!isChanged} loading={isFinishing} onClick={finish}>
          {text("watchFile.updateAttachmentFile")}
        </NormalButton>
        <TextButton disabled={isFinishing} onClick={edit.cancel}>
          {text("watchFile.discardEdit")}
        </TextButton>
      </Column>
    </Dialog>
  );
});
