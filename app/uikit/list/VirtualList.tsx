import { styled } from "@mui/material/styles";
import {
  type ComponentProps,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useCallback,
  useEffect,
  useId,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from "react";
import { Virtuoso, type VirtuosoHandle } from "react-virtuoso";
import { classNames } from "../classNames.ts";
import { virtualListBus } from "./clearFocusedItem.ts";
import { CustomScroller } from "./CustomScroller.tsx";
import { type ListCursor, type ListItem, ListSelection, type SelectionStep } from "./ListSelection.ts";

/** "keyboard" is an arrow key, which only selects. Enter and Space count as "mouse", on which owners open the item. */
export type SelectionSource = "keyboard" | "mouse";

export interface VirtualListHandle {
  scrollToTop(): void;
  /** Scrolls no further than needed to show the whole row. */
  ensureItemVisible(index: number): void;
}

interface VirtualListProps<Item> {
  items: readonly Item[];
  nodeIdKey: keyof Item;
  selectedItems: readonly Item[];
  onRenderItem: (index: number, item: Item) => ReactNode;
  onItemsSelect: (items: Item[], source: SelectionSource) => void;
  /** A right click, or the menu key on the focused item. The position is in window pixels. */
  onItemMenu?: (item: Item, position: { x: number; y: number }) => void;
  /** The list's spoken name. */
  label: string;
  listRef?: Ref<VirtualListHandle>;
  className?: string;
  /** Hides the ".item-divider" of the first row and on both sides of a hovered or selected one. */
  autoHideDivider?: boolean;
}

const OVERSCAN_PX = 200;
const OUTSIDE_TAB_ORDER = -332;

const Grid = styled("div")(({ theme }) => ({
  display: "flex",
  flex: 1,
  minHeight: 0,
  outline: "none",
  // Rows take their width from here, so that it is the same with and without a scrollbar.
  containerType: "inline-size",
  // Only Safari on iPhones and iPads knows it. There a long press would also select text, or show a picture's menu.
  "@supports (-webkit-touch-callout: none)": { WebkitTouchCallout: "none", userSelect: "none" },
  "& .virtual-list-row": { position: "relative", width: "calc(100cqw - 16px)", marginLeft: 8, borderRadius: 8 },
  // What a row shows may have a background, which would cover an outline.
  "&:focus-visible .virtual-list-item-focused::after": {
    content: "''",
    position: "absolute",
    inset: 0,
    border: `2px solid ${theme.borderColor.active}`,
    borderRadius: "inherit",
    pointerEvents: "none",
  },
  "&.auto-hide-divider": {
    [`& [data-index="0"],
      & .virtual-list-item:is(:hover, :has([data-selected="selected"])),
      & .virtual-list-item:is(:hover, :has([data-selected="selected"])) + *`]: {
      "& .item-divider": { visibility: "hidden" },
    },
  },
}));

/** The library hands its parts more than a DOM element takes. */
type PartProps = ComponentProps<"div"> & { context?: unknown; item?: unknown };

const parts = {
  Scroller: ({ context: _context, tabIndex: _tabIndex, ...props }: PartProps) => <CustomScroller {...props} />,
  List: ({ context: _context, ...props }: PartProps) => <div {...props} className="virtual-list-container" />,
  Item: ({ context: _context, item: _item, ...props }: PartProps) => <div {...props} className="virtual-list-item" />,
};

/**
 * A long list of which only the rows in view exist. Its owner holds the selection; the list holds the keyboard cursor
 * and tells the owner what the user selects. It is a grid to screen readers, because rows may hold buttons.
 */
export function VirtualList<Item extends ListItem>(props: VirtualListProps<Item>) {
  const { items, nodeIdKey, selectedItems, onItemMenu } = props;
  const id = useId();
  const grid = useRef<HTMLDivElement>(null);
  const scroller = useRef<VirtuosoHandle>(null);
  const keyOf = useCallback((item: Item) => String(item[nodeIdKey]), [nodeIdKey]);
  const selectedKeys = useMemo(() => new Set(selectedItems.map(keyOf)), [selectedItems, keyOf]);
  const [cursor, setCursor] = useState<ListCursor>({});
  const rules = new ListSelection(items, selectedItems, cursor, keyOf);

  const [followed, setFollowed] = useState<readonly Item[]>();
  if (followed !== selectedItems) {
    setFollowed(selectedItems);
    setCursor(rules.followSelection());
  }

  useEffect(() => virtualListBus.on("clearFocusedItem", () => setCursor(({ anchor }) => ({ anchor }))), []);

  const ensureItemVisible = (index: number) => scroller.current?.scrollIntoView({ index });
  useImperativeHandle(props.listRef, () => ({
    scrollToTop: () => scroller.current?.scrollTo({ top: 0 }),
    ensureItemVisible,
  }));

  const take = (step: SelectionStep<Item>, source: SelectionSource) => {
    setCursor(step.cursor);
    if (step.selection) props.onItemsSelect(step.selection, source);
  };

  const handleClick = (event: MouseEvent, item: Item) => {
    if (item.selectable === false) return;
    const toggles = window.orvApp.platform.isMac ? event.metaKey : event.ctrlKey;
    if (event.shiftKey) take(rules.selectRange(item), "mouse");
    else take(toggles ? rules.toggleItem(item) : rules.selectItem(item), "mouse");
  };

  const handleKeyDown = (event: KeyboardEvent) => {
    const arrow = event.key === "ArrowDown" || event.key === "ArrowUp";
    // On a row's own button these two keys press the button.
    const activates = (event.key === "Enter" || event.key === " ") && event.target === event.currentTarget;
    if (!arrow && !activates) return;
    event.preventDefault();
    const step = arrow ? rules.move(event.key === "ArrowDown" ? 1 : -1, event.shiftKey) : rules.activate();
    if (!step) return;
    // A row's button loses the focus when the row scrolls out.
    grid.current?.focus();
    take(step, arrow ? "keyboard" : "mouse");
    ensureItemVisible(rules.indexOf(step.cursor.focused));
  };

  const handleMenuKey = (event: MouseEvent) => {
    event.preventDefault();
    const item = items[rules.indexOf(cursor.focused)];
    const row = grid.current?.querySelector(".virtual-list-item-focused")?.getBoundingClientRect();
    if (event.target === event.currentTarget && item && row) onItemMenu?.(item, { x: row.left + 24, y: row.top + 32 });
  };

  const renderRow = (index: number, item: Item) => {
    const key = keyOf(item);
    const selected = selectedKeys.has(key);
    return (
      <div
        id={id + key}
        role="row"
        aria-rowindex={index + 1}
        aria-selected={item.selectable === false ? undefined : selected}
        data-selected={selected ? "selected" : ""}
        className={classNames("virtual-list-row", key === cursor.focused && "virtual-list-item-focused")}
        onClick={(event) => handleClick(event, item)}
        onContextMenu={(event) => onItemMenu?.(item, { x: event.clientX, y: event.clientY })}
      >
        <div role="gridcell">{props.onRenderItem(index, item)}</div>
      </div>
    );
  };

  return (
    <Grid
      ref={grid}
      role="grid"
      aria-label={props.label}
      aria-multiselectable
      aria-rowcount={items.length}
      aria-activedescendant={rules.indexOf(cursor.focused) < 0 ? undefined : id + cursor.focused}
      tabIndex={OUTSIDE_TAB_ORDER}
      className={classNames(props.autoHideDivider && "auto-hide-divider", props.className)}
      onKeyDown={handleKeyDown}
      onContextMenu={onItemMenu && handleMenuKey}
    >
      <Virtuoso
        ref={scroller}
        data={items}
        components={parts}
        computeItemKey={(_index, item) => keyOf(item)}
        itemContent={renderRow}
        increaseViewportBy={OVERSCAN_PX}
      />
    </Grid>
  );
}
