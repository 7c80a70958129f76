import { styled } from "@mui/material/styles";
import { ChevronDown, ChevronRight } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { classNames } from "../../uikit/classNames.ts";
import { keepFocus } from "../../uikit/controls/keepFocus.ts";

export interface TocItem {
  blockId: string;
  text: string;
  children: TocItem[];
}

const INDENT = 16;

const Tree = styled("div")(({ theme }) => ({
  overflow: "hidden auto",
  "& [role=treeitem]": {
    display: "grid",
    gridTemplateColumns: "20px 1fr",
    alignItems: "center",
    borderRadius: 6,
    fontSize: 13,
    lineHeight: "30px",
    cursor: "pointer",
    "&:hover": { backgroundColor: theme.backgroundColor.rightPaneToolbarActive },
    "&:focus-visible": { outline: `2px solid ${theme.borderColor.active}`, outlineOffset: -2 },
  },
  "& .note-toc-item-selected": { fontWeight: 600, backgroundColor: theme.backgroundColor.toolbarModalButtonActive },
  "& .toggle": { display: "grid", placeItems: "center", height: 30, color: theme.color.toolbarModalSubTitle },
  "& .label": { overflow: "hidden", textOverflow: "ellipsis", whiteSpace: "nowrap" },
}));

function visibleRows(items: TocItem[], closed: ReadonlySet<string>, depth = 0): { item: TocItem; depth: number }[] {
  return items.flatMap((item) => [
    { item, depth },
    ...(closed.has(item.blockId) ? [] : visibleRows(item.children, closed, depth + 1)),
  ]);
}

interface TocTreeProps {
  items: TocItem[];
  label: string;
  selectedId: string | null;
  onPick: (blockId: string) => void;
}

/** The headings as a tree. Every node is open until the person closes it, so a heading just typed shows at once. */
export function TocTree({ items, label, selectedId, onPick }: TocTreeProps) {
  const tree = useRef<HTMLDivElement>(null);
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => {
    tree.current
      ?.querySelector(selectedId ? ".note-toc-item-selected" : ".level-0")
      ?.scrollIntoView({ block: "nearest" });
  }, [selectedId]);

  const setOpen = (blockId: string, open: boolean) =>
    setClosed(new Set(open ? [...closed].filter((id) => id !== blockId) : [...closed, blockId]));

  const handleKey = (event: KeyboardEvent<HTMLElement>, blockId: string) => {
    const { key, currentTarget: row } = event;
    if (key === "Enter" || key === " ") onPick(blockId);
    else if (key === "ArrowLeft" || key === "ArrowRight") setOpen(blockId, key === "ArrowRight");
    else if (key === "ArrowDown") (row.nextElementSibling as HTMLElement | null)?.focus();
    else if (key === "ArrowUp") (row.previousElementSibling as HTMLElement | null)?.focus();
    else return;
    event.preventDefault();
    event.stopPropagation();
  };

  return (
    <Tree ref={tree} role="tree" aria-label={label}>
      {visibleRows(items, closed).map(({ item: { blockId, text, children }, depth }, index) => {
        const isOpen = children.length > 0 ? !closed.has(blockId) : undefined;
        return (
          <div
            key={blockId}
            role="treeitem"
            aria-level={depth + 1}
            aria-expanded={isOpen}
            aria-selected={blockId === selectedId}
            tabIndex={index === 0 ? 0 : -1}
            className={classNames(`level-${depth}`, blockId === selectedId && "note-toc-item-selected")}
            style={{ paddingLeft: INDENT * depth }}
            onMouseDown={keepFocus}
            onClick={({ target }) =>
              isOpen !== undefined && (target as Element).closest(".toggle")
                ? setOpen(blockId, !isOpen)
                : onPick(blockId)
            }
            onKeyDown={(event) => handleKey(event, blockId)}
          >
            <span className="toggle">
              {isOpen === undefined ? null : isOpen ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
            </span>
            <span className="label" title={text}>
              {text}
            </span>
          </div>
        );
      })}
    </Tree>
  );
}
