import { range, union } from "es-toolkit";
import {
  type KeyboardEvent,
  type MouseEvent,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { classNames } from "../classNames.ts";
import { type ContextMenuPosition, contextMenuPosition } from "../controls/ContextMenu.tsx";
import { getScrollContainer } from "../controls/getScrollContainer.ts";
import { StyledTreeItem } from "./StyledTreeItem.tsx";
import type { TreeEdit } from "./TreeItemInput.tsx";
import { flattenTree, hasDescendant, rowAfterKey, rowAfterTyping, type TreeItem, type TreeRow } from "./treeRows.ts";
import { ROW_HEIGHT_PX, TreeFrame } from "./treeStyles.ts";
import { useVisibleRows } from "./useVisibleRows.ts";

/** The item of a right click, where its menu stands, and where a popover that the menu opens does. */
export interface TreeContextMenuState<Value> {
  value: Value | undefined;
  position: ContextMenuPosition;
  popoverPosition: ContextMenuPosition;
}

interface TreeViewProps<Value> {
  /** Its spoken name. */
  label: string;
  /** Keep their identity while nothing changes. */
  items: readonly TreeItem<Value>[];
  selectedId: string | undefined;
  onSelect: (item: TreeItem<Value>) => void;
  /** Enter. Without it, Enter selects as Space does. */
  onAccept?: (item: TreeItem<Value>) => void;
  expandedIds?: readonly string[];
  onExpand?: (ids: string[]) => void;
  /** A click on the root's label also opens and closes it. */
  expandRootOnClick?: boolean;
  /** The item whose notes are being read. */
  busyId?: string;
  /** The item that an open menu or popover acts on. */
  commandId?: string;
  edit?: TreeEdit;
  /** Gives each row a plus button of that name. */
  create?: { label: string; onClick: (value: Value | undefined, popoverPosition: ContextMenuPosition) => void };
  onContextMenu?: (menu: TreeContextMenuState<Value>) => void;
  /** For choosing a place in a popover, not for the left pane. */
  picker?: boolean;
  className?: string;
  itemClassName?: string;
}

const NONE: readonly string[] = [];
const POPOVER_GAP_PX = 8;
/** Letters that follow each other sooner are the beginning of one label. */
const TYPING_PAUSE_MS = 1000;
const NOTHING_TYPED = { text: "", timeMs: 0 };

/** Unlike `scrollIntoView`, which on a phone would also turn from the pane on show to the tree's. */
function scrollUpOrDownTo(row: Element): void {
  const scroller = getScrollContainer(row);
  const view = scroller.getBoundingClientRect();
  const { top, bottom } = row.getBoundingClientRect();
  scroller.scrollTop += Math.min(top - view.top, 0) + Math.max(bottom - view.bottom, 0);
}

/** A tree of any size: its rows are one flat list, of which only those in view are drawn. */
export function TreeView<Value>(props: TreeViewProps<Value>) {
  const { items, selectedId, expandedIds = NONE, edit, picker = false } = props;
  const frame = useRef<HTMLDivElement>(null);
  const rows = useMemo(() => flattenTree(items, expandedIds), [items, expandedIds]);
  const indexes = useMemo(
    () => new Map<string | undefined, number>(rows.map(({ item }, index) => [item.id, index])),
    [rows],
  );
  const [first, end] = useVisibleRows(frame, ROW_HEIGHT_PX);
  /** While the focus is in the tree. */
  const [focusedId, setFocusedId] = useState<string>();
  const [typed, setTyped] = useState(NOTHING_TYPED);
  /** Its children slide in. */
  const [justOpenedId, setJustOpenedId] = useState<string>();

  const selectedIndex = indexes.get(selectedId);
  const tabStopIndex = indexes.get(focusedId) ?? selectedIndex ?? 0;
  const tabStopId = rows[tabStopIndex]?.item.id;

  // The focus follows the keys, and survives the row that had it, as after a rename.
  useLayoutEffect(() => {
    const { activeElement } = document;
    const isOurs =
      activeElement === document.body || (activeElement?.role === "treeitem" && frame.current?.contains(activeElement));
    if (focusedId && tabStopId && isOurs) frame.current?.querySelector<HTMLElement>("[tabindex='0']")?.focus();
  }, [focusedId, tabStopId]);

  useEffect(() => {
    const row = frame.current?.querySelector(".tree-item-selected");
    if (row) scrollUpOrDownTo(row);
  }, [selectedId]);

  const toggle = ({ item, expanded }: TreeRow<Value>) => {
    if (expanded === undefined) return;
    setJustOpenedId(expanded ? undefined : item.id);
    props.onExpand?.(expanded ? expandedIds.filter((id) => id !== item.id) : [...expandedIds, item.id]);
  };

  /** The selection never disappears in a row that closes. */
  const toggleKeepingSelection = (row: TreeRow<Value>) => {
    if (!picker && row.expanded && hasDescendant(row.item, selectedId)) props.onSelect(row.item);
    toggle(row);
  };

  /** Calls `handle` for an event in a row, unless it belongs to the rename field. */
  function inRow<Event extends SyntheticEvent>(handle: (row: TreeRow<Value>, event: Event, target: Element) => void) {
    return (event: Event) => {
      const { target } = event;
      if (!(target instanceof Element) || target.matches("input")) return;
      const row = rows[Number(target.closest("[data-row]")?.getAttribute("data-row") ?? -1)];
      if (row) handle(row, event, target);
    };
  }

  const handleClick = inRow<MouseEvent>((row, { detail }, target) => {
    const plus = target.closest(".create-button")?.getBoundingClientRect();
    if (plus) return props.create?.onClick(row.item.value, { left: plus.left, top: plus.bottom + POPOVER_GAP_PX });
    const onArrow = row.expanded !== undefined && target.closest(".expand-icon");
    if (onArrow && !row.item.isRoot) return toggleKeepingSelection(row);
    const togglesOnClick = onArrow || (row.item.isRoot && props.expandRootOnClick);
    // The first click of a double click has selected the row.
    if (detail < 2) props.onSelect(row.item);
    if (togglesOnClick || detail === 2) toggle(row);
  });

  const handleContextMenu = inRow<MouseEvent>((row, event, target) => {
    const box = target.closest("[data-row]")?.getBoundingClientRect();
    if (!props.onContextMenu || !box) return;
    event.preventDefault();
    const popoverPosition = { left: box.right, top: box.bottom + POPOVER_GAP_PX };
    props.onContextMenu({ value: row.item.value, position: contextMenuPosition(event), popoverPosition });
  });

  const findTyped = (index: number, { key, timeStamp: timeMs }: KeyboardEvent) => {
    const text = timeMs - typed.timeMs < TYPING_PAUSE_MS ? typed.text + key : key;
    setTyped({ text, timeMs });
    return rowAfterTyping(rows, index, text);
  };

  const handleKey = inRow<KeyboardEvent>((row, event, target) => {
    const { key } = event;
    if (target.matches("button") && (key === "Enter" || key === " ")) return;
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    const index = indexes.get(row.item.id) ?? 0;
    const next = key.length === 1 ? findTyped(index, event) : rowAfterKey(rows, index, key);
    if (key === "Enter" && props.onAccept) props.onAccept(row.item);
    // A space may also be part of the label that somebody types.
    else if (key === "Enter" || (key === " " && !next)) props.onSelect(row.item);
    else if (key === (row.expanded ? "ArrowLeft" : "ArrowRight")) toggleKeepingSelection(row);
    else if (next) setFocusedId(next.item.id);
    else return;
    if (key.length > 1 || !next) setTyped(NOTHING_TYPED);
    event.preventDefault();
  });

  // Rows out of view stay while they hold the focus, the selection or the rename field.
  const kept = [tabStopIndex, selectedIndex ?? 0, indexes.get(edit?.id) ?? 0];
  const drawn = union(range(Math.min(first, rows.length), Math.min(end, rows.length)), kept).sort((a, b) => a - b);
  const topDepth = items[0]?.isRoot ? 1 : 0;

  return (
    <TreeFrame
      ref={frame}
      role="tree"
      aria-label={props.label}
      className={classNames(props.className, picker && "picker")}
      style={{ height: rows.length * ROW_HEIGHT_PX }}
      onClick={handleClick}
      onContextMenu={handleContextMenu}
      onKeyDown={handleKey}
      onFocus={inRow((row) => setFocusedId(row.item.id))}
      onBlur={() => setFocusedId(undefined)}
      onAnimationEnd={() => setJustOpenedId(undefined)}
    >
      {drawn.map((index) => {
        const row = rows[index];
        if (!row) return null;
        const { parentId, ...shown } = row;
        const { id, isRoot } = row.item;
        const level = row.depth - topDepth;
        return (
          <StyledTreeItem
            key={id}
            {...shown}
            index={index}
            indentPx={isRoot ? 4 : picker ? 4 + 12 * level : 16 + 10 * level}
            className={classNames(
              props.itemClassName,
              id === props.commandId && "command-item",
              parentId !== undefined && parentId === justOpenedId && "appearing",
            )}
            selected={id === selectedId}
            tabStop={index === tabStopIndex}
            busy={id === props.busyId}
            createLabel={props.create?.label}
            picker={picker}
            edit={id === edit?.id ? edit : undefined}
          />
        );
      })}
    </TreeFrame>
  );
}
