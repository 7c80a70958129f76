import { styled } from "@mui/material/styles";
import { type MouseEvent, type ReactNode, useLayoutEffect, useRef } from "react";
import { useText } from "../../texts/useText.ts";
import { floatingShadow } from "../theme/componentOverrides.ts";
import { keepFocus } from "./keepFocus.ts";

const highlightClasses = ["OrvInput-focused", "OrvInput-focusVisible"];
/** Item heights kept in view above the highlighted item. */
const LEAD_ITEMS = 1.3;

const Panel = styled("div")(({ theme }) => ({
  position: "absolute",
  top: "calc(100% + 6px)",
  left: -1,
  right: -1,
  zIndex: 9999,
  overflow: "hidden",
  borderRadius: 10,
  boxShadow: floatingShadow,
  backgroundColor: theme.backgroundColor.rightPane,
  "& ul": {
    position: "relative",
    boxSizing: "border-box",
    maxHeight: 152,
    margin: 0,
    padding: 6,
    overflowY: "auto",
    scrollbarWidth: "thin",
  },
  "& .OrvInput-focusVisible": { backgroundColor: theme.palette.action.selected },
}));

const Empty = styled("div")({ padding: 12, color: "#A7AFBC", fontSize: 14, textAlign: "center" });

function reveal(list: HTMLElement, item: HTMLElement): void {
  const bottom = item.offsetTop + item.offsetHeight;
  const top = item.offsetTop - item.offsetHeight * LEAD_ITEMS;
  if (bottom > list.scrollTop + list.clientHeight) list.scrollTop = bottom - list.clientHeight;
  else if (top < list.scrollTop) list.scrollTop = top;
}

/** The highlighted entry gets this id, which the input names while the keys stay there. */
export function entryId(listId: string, position: number): string {
  return `${listId}-${position}`;
}

interface InputDropdownProps {
  id: string;
  /** Its spoken name. */
  label: string | undefined;
  entries: ReactNode[];
  position: number;
  className?: string;
  onItemClicked: () => void;
}

/** The list under an `OrvInput`. The caller draws the entries, so the highlight is put on their elements. */
export function InputDropdown({ id, label, entries, position, className, onItemClicked }: InputDropdownProps) {
  const text = useText();
  const panel = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLUListElement>(null);

  useLayoutEffect(() => {
    const { current: element } = panel;
    // Above the field when the window ends too soon below it.
    if (element && element.getBoundingClientRect().bottom > window.innerHeight)
      element.style.inset = "auto -1px calc(100% + 6px)";
  });

  useLayoutEffect(() => {
    const item = list.current?.querySelectorAll<HTMLElement>("[role=option]")[position];
    if (!list.current || !item) return undefined;
    item.classList.add(...highlightClasses);
    item.id = entryId(id, position);
    item.ariaSelected = "true";
    reveal(list.current, item);
    return () => {
      item.classList.remove(...highlightClasses);
      item.removeAttribute("id");
      item.ariaSelected = "false";
    };
  }, [id, entries, position]);

  const handleClick = (event: MouseEvent) => {
    if (event.target !== list.current) onItemClicked();
  };

  return (
    <Panel ref={panel} className={className} onMouseDown={keepFocus} onClick={handleClick}>
      {entries.length === 0 ? (
        <Empty>{text("select.null")}</Empty>
      ) : (
        <ul ref={list} id={id} role="listbox" aria-label={label}>
          {entries}
        </ul>
      )}
    </Panel>
  );
}
