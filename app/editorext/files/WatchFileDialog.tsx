import Dialog from "@mui/material/Dialog";
import { styled } from "@mui/material/styles";
import { FilePen } from "lucide-react";
import { useEffect, useReducer, useState } from "react";
import type { FileStat } from "../../../main/bridge/index.ts";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { formatBytes } from "../../store/files/formatBytes.ts";
import { fromNowString } from "../../store/fromNowString.ts";
import { useText } from "../../texts/useText.ts";
import { NormalButton } from "../../uikit/controls/NormalButton.tsx";
import { TextButton } from "../../uikit/controls/TextButton.tsx";
import { toastOnError } from "../../uikit/notices/toast.ts";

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

interface WatchFileDialogProps {
  watchKey: string;
  fileName: string;
  /** At the start of the edit. */
  fileStat: FileStat;
  finishButtonTitle: string;
  onFinish: () => Promise<void>;
  onCancel: () => void;
}

/** A date may have crossed the bridge as text. */
const modifiedMs = ({ mtime }: FileStat) => new Date(mtime).getTime();

/** Stays over the window while a file is out with another program. Only its two buttons close it. */
export function WatchFileDialog(props: WatchFileDialogProps) {
  const { watchKey, fileName, fileStat } = props;
  const text = useText();
  const [latest, setLatest] = useState(fileStat);
  const [isFinishing, setFinishing] = useState(false);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(
    () =>
      addMainProcessEventListener("fileChanged", (_path, key, stat) => {
        if (key === watchKey) setLatest(stat);
      }),
    [watchKey],
  );
  useEffect(() => {
    const timer = setInterval(redraw, REDRAW_MS);
    return () => clearInterval(timer);
  }, []);

  const finish = () => {
    setFinishing(true);
    toastOnError(props.onFinish().finally(() => setFinishing(false)));
  };
  const isChanged = latest.size !== fileStat.size || modifiedMs(latest) !== modifiedMs(fileStat);
  const time = fromNowString(text, modifiedMs(latest), { toSeconds: true });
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
          {props.finishButtonTitle}
        </NormalButton>
        <TextButton disabled={isFinishing} onClick={props.onCancel}>
          {text("watchFile.discardEdit")}
        </TextButton>
      </Column>
    </Dialog>
  );
}
