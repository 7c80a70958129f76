import { styled } from "@mui/material/styles";
import { Check } from "lucide-react";
import { PercentageRing } from "./PercentageRing.tsx";

const Line = styled("div")({
  display: "flex",
  alignItems: "center",
  gap: 8,
  "& .mark": { display: "grid", flex: "none", placeItems: "center", width: 24, height: 24 },
  "& .text": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
});

/** A text after its percentage, or after a check when it is done. */
export function ProgressLine({ text, mark }: { text: string; mark: number | "done" | "waiting" }) {
  return (
    <Line className="progress-line">
      <span className="mark">
        {mark === "done" && <Check size={20} color="#28D17B" />}
        {typeof mark === "number" && <PercentageRing size={17} percentage={mark} />}
      </span>
      <span className="text">{text}</span>
    </Line>
  );
}
