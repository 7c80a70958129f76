import { styled } from "@mui/material/styles";
import { useText } from "../../texts/useText.ts";
import { isNoteMark, noteMarkColors } from "../../store/notes/noteMarkColors.ts";

const Dots = styled("span")(({ theme }) => ({
  display: "inline-flex",
  flex: "none",
  flexDirection: "row-reverse",
  "& span": {
    width: 10,
    height: 10,
    border: `1px solid ${theme.backgroundColor.middlePane}`,
    borderRadius: "50%",
    forcedColorAdjust: "none",
  },
  "& span + span": { marginRight: -6 },
}));

/** Overlapping dots for colour marks, the first one rightmost. */
export function NoteMarkDots({ colors, className }: { colors: readonly string[]; className?: string }) {
  const text = useText();
  const marks = colors.filter(isNoteMark);
  if (marks.length === 0) return null;
  return (
    <Dots role="img" aria-label={marks.map((mark) => text(`note.mark.${mark}`)).join(", ")} className={className}>
      {marks.map((mark) => (
        <span key={mark} style={{ backgroundColor: noteMarkColors[mark] }} />
      ))}
    </Dots>
  );
}
