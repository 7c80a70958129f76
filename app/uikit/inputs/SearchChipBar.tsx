import ButtonBase from "@mui/material/ButtonBase";
import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { ChevronDown, ChevronUp } from "lucide-react";
import { useCallback, useRef, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { classNames } from "../classNames.ts";
import { keepFocus } from "../controls/keepFocus.ts";
import { useResizeObserver } from "../controls/useResizeObserver.ts";
import { SearchBox } from "./SearchBox.tsx";

const LINE_PX = 44;

const Bar = styled("div")(({ theme }) => ({
  display: "flex",
  alignItems: "flex-start",
  overflow: "hidden",
  transition: "height 0.3s",
  "& .chips": { display: "flex", flex: 1, flexWrap: "wrap", alignItems: "center", columnGap: 8 },
  "& .search": { width: 32, marginBlock: 6, transition: "width 0.3s" },
  "& .search:is(:focus-within, :has(input:not(:placeholder-shown)))": { width: 180 },
  "& .chip": { gap: 4, height: 28, marginBlock: 8, padding: "0 12px", borderRadius: 14, font: "inherit" },
  "& .chip:not(.selected)": { color: theme.color.baseText, backgroundColor: theme.backgroundColor.chipItem },
  "& .selected": { color: theme.color.chipItemSelected, backgroundColor: theme.backgroundColor.chipItemSelected },
  "& .arrow": { margin: "8px 10px" },
}));

interface SearchChip {
  key: string;
  title: string;
  detail?: string | number;
}

interface SearchChipBarProps {
  data: readonly SearchChip[];
  selectedChipKey?: string;
  onClickChip: (chip: SearchChip) => void;
  /** Without it the bar has no search box. */
  onSearch?: (text: string) => Promise<void> | void;
  onExitSearch?: () => void;
  searchPlaceHolder?: string;
}

/** One line of category chips, which unfolds when they need more, after a button that grows into a search box. */
export function SearchChipBar({
  data,
  selectedChipKey,
  onClickChip,
  onSearch,
  onExitSearch,
  searchPlaceHolder,
}: SearchChipBarProps) {
  const text = useText();
  const chips = useRef<HTMLDivElement>(null);
  const [fullHeight, setFullHeight] = useState(LINE_PX);
  const [expanded, setExpanded] = useState(false);
  useResizeObserver({
    element: chips,
    callback: useCallback(() => {
      const height = chips.current?.offsetHeight ?? LINE_PX;
      setFullHeight(height);
      if (height <= LINE_PX) setExpanded(false);
    }, []),
  });

  return (
    <Bar style={{ height: expanded ? fullHeight : LINE_PX }}>
      <div ref={chips} className="chips">
        {onSearch && (
          <SearchBox
            className="search"
            placeholder={searchPlaceHolder}
            onSearch={onSearch}
            onExitSearch={() => onExitSearch?.()}
            onChange={({ target }) => {
              // A chip leaves the focus in the emptied field.
              if (!target.value) onExitSearch?.();
            }}
          />
        )}
        {data.map((chip) => (
          <ButtonBase
            key={chip.key}
            focusRipple
            className={classNames("chip", chip.key === selectedChipKey && "selected")}
            aria-pressed={chip.key === selectedChipKey}
            onMouseDown={keepFocus}
            onClick={() => onClickChip(chip)}
          >
            {chip.title}
            <b>{chip.detail}</b>
          </ButtonBase>
        ))}
      </div>
      {fullHeight > LINE_PX && (
        <IconButton
          className="arrow"
          aria-label={text("chip.showAll")}
          aria-expanded={expanded}
          onMouseDown={keepFocus}
          onClick={() => setExpanded(!expanded)}
        >
          {expanded ? <ChevronUp size={20} /> : <ChevronDown size={20} />}
        </IconButton>
      )}
    </Bar>
  );
}
