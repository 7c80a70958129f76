import MenuItem from "@mui/material/MenuItem";
import { styled } from "@mui/material/styles";
import { Check, Minus, Plus } from "lucide-react";
import { useText } from "../../texts/useText.ts";
import { isNoteMark, noteMarkColors } from "../../store/notes/noteMarkColors.ts";
import { StyledTooltip } from "../../uikit/controls/StyledTooltip.tsx";

const Row = styled("div")({ display: "flex", gap: 10, padding: "6px 24px" });

const Swatch = styled(MenuItem)({
  "&&": { justifyContent: "center", width: 20, height: 20, minHeight: 0, margin: 0, padding: 0, borderRadius: "50%" },
  color: "white",
  forcedColorAdjust: "none",
  transition: "scale 0.1s",
  "& .action, &:hover .state": { display: "none" },
  "&:hover .action": { display: "block" },
  "&:hover": { scale: "1.2" },
  "&.Mui-focusVisible": { outline: "2px solid #448AFF", outlineOffset: 2 },
});

const tooltipIds = {
  filter: { add: "noteList.filter.add.mark", remove: "noteList.filter.clear.mark" },
  menu: { add: "note.action.addColor", remove: "note.action.removeColor" },
} as const;

const sign = { size: 13, strokeWidth: 3 };

interface NoteMarkPickerProps {
  selectedMarkers: readonly string[];
  onSelect: (mark: string) => void;
  onDeselect: (mark: string) => void;
  /** Chooses the list's filter, not a note's marks. */
  isFilter?: boolean;
}

/** The colour marks in a row, for use inside a menu: its arrow keys reach each of them. */
export function NoteMarkPicker({ selectedMarkers, onSelect, onDeselect, isFilter }: NoteMarkPickerProps) {
  const text = useText();
  return (
    <Row role="group">
      {Object.keys(noteMarkColors)
        .filter(isNoteMark)
        .map((mark) => {
          const selected = selectedMarkers.includes(mark);
          const color = text(`note.mark.${mark}`);
          const tooltip = text(tooltipIds[isFilter ? "filter" : "menu"][selected ? "remove" : "add"], { color });
          return (
            <StyledTooltip
              key={mark}
              title={tooltip}
              placement="top"
              describeChild
              disableInteractive
              disableFocusListener
            >
              <Swatch
                disableRipple
                role="menuitemcheckbox"
                aria-label={color}
                aria-checked={selected}
                style={{ backgroundColor: noteMarkColors[mark] }}
                onClick={(event) => {
                  event.stopPropagation();
                  (selected ? onDeselect : onSelect)(mark);
                }}
              >
                {selected && <Check className="state" {...sign} />}
                {selected ? <Minus className="action" {...sign} /> : <Plus className="action" {...sign} />}
              </Swatch>
            </StyledTooltip>
          );
        })}
    </Row>
  );
}
