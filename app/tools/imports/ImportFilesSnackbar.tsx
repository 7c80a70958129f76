import { styled } from "@mui/material/styles";
import { observer } from "mobx-react-lite";
import { useText } from "../../texts/useText.ts";
import { ErrorPanel } from "../../uikit/feedback/ErrorPanel.tsx";
import { PercentageRing } from "../../uikit/feedback/PercentageRing.tsx";

export interface ImportProgress {
  /** The file at hand; nothing when all are done. */
  current?: { name: string; percentage: number };
  failures: string[];
}

const FileLine = styled("div")({
  display: "flex",
  alignItems: "center",
  gap: 8,
  marginTop: 8,
  "& > .name": { maxWidth: 300, overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
});

// A notice is dark in both themes.
const Failures = styled(ErrorPanel)({
  "& .details": { color: "inherit", whiteSpace: "pre-line" },
  "& button": { color: "inherit" },
});

interface ImportFilesSnackbarProps {
  /** Observable. */
  progress: ImportProgress;
  onClose: () => void;
}

export const ImportFilesSnackbar = observer(function ImportFilesSnackbar({
  progress,
  onClose,
}: ImportFilesSnackbarProps) {
  const text = useText();
  const { current, failures } = progress;
  if (current) {
    return (
      <div>
        {text("importFiles.importing")}
        <FileLine>
          <PercentageRing size={24} percentage={current.percentage} />
          <span className="name">{current.name}</span>
        </FileLine>
      </div>
    );
  }
  if (failures.length === 0) return <div>{text("importFiles.importFinished")}</div>;
  const details = failures.map((message, index) => `${index + 1}. ${message}`).join(";\n");
  return <Failures closable message={text("importFiles.importError")} error={details} onClose={onClose} />;
});
