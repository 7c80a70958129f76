import { Check, ChevronRight } from "lucide-react";
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { classNames } from "../classNames.ts";
import { DelayedRender } from "../feedback/DelayedRender.tsx";
import { LoadingSpinner } from "../feedback/LoadingSpinner.tsx";
import { AddIcon } from "../icons/appIcons.tsx";
import { TreeSelectionHighlight } from "./TreeSelectionHighlight.tsx";
import { DragItem, isDragged } from "../dnd/DragItem.tsx";
import { TreeItemDragPreview } from "./TreeItemDragPreview.tsx";
import { type TreeEdit, TreeItemInput } from "./TreeItemInput.tsx";
import type { TreeRow } from "./treeRows.ts";
import { ROW_HEIGHT_PX } from "./treeStyles.ts";

/** A quicker load shows no spinner in a row. */
const SPINNER_DELAY_MS = 300;

interface StyledTreeItemProps extends Omit<TreeRow, "parentId"> {
  index: number;
  indentPx: number;
  className: string;
  selected: boolean;
  tabStop: boolean;
  busy: boolean;
  /** The name of the plus button; without it there is none. */
  createLabel: string | undefined;
  /** The selection is a check mark, not the left pane's highlight. */
  picker: boolean;
  edit: TreeEdit | undefined;
}

function RowButtons({ item, expanded, busy, createLabel, tabStop }: StyledTreeItemProps) {
  const text = useText();
  if (busy) {
    return (
      <DelayedRender timeout={item.isRoot ? 0 : SPINNER_DELAY_MS}>
        <LoadingSpinner />
      </DelayedRender>
    );
  }
  return (
    <>
      {createLabel && (
        <button
          className={classNames("create-button", item.isRoot && "activeSecondaryButton")}
          // The other rows offer the same in their menus.
          tabIndex={item.isRoot && tabStop ? 0 : -1}
          aria-label={createLabel}
        >
          <AddIcon />
        </button>
      )}
      {item.isRoot && expanded !== undefined && (
        <button
          className="expand-icon activeSecondaryButton"
          tabIndex={-1}
          aria-label={text(expanded ? "tree.collapse" : "tree.expand")}
        >
          <ChevronRight size={14} />
        </button>
      )}
    </>
  );
}

/** One row of a `TreeView`, which handles its clicks and keys. */
export const StyledTreeItem = observer(function StyledTreeItem(props: StyledTreeItemProps) {
  const { item, expanded, selected, edit } = props;
  const [errorText, setErrorText] = useState("");
  const spokenName = item.labelSub ? `${item.label} ${item.labelSub}` : item.label;

  const label = (
    <>
      {item.icon && <span className="orvella-label-icon">{item.icon}</span>}
      {edit ? (
        <TreeItemInput label={item.label} edit={edit} invalid={!!errorText} onError={setErrorText} />
      ) : (
        <>
          <span className="orvella-label" title={item.label}>
            {item.label}
          </span>
          {item.labelSub && <span className="label-sub">{item.labelSub}</span>}
          <span className="secondary">
            <RowButtons {...props} />
            {item.secondary}
            {props.picker && selected && <Check size={16} />}
          </span>
        </>
      )}
    </>
  );

  return (
    <div
      role="treeitem"
      // What stands at the end of a row is read with it.
      aria-label={edit || item.secondary ? undefined : spokenName}
      aria-level={props.depth + 1}
      aria-posinset={props.place}
      aria-setsize={props.siblingCount}
      aria-expanded={expanded}
      aria-selected={selected}
      tabIndex={props.tabStop ? 0 : -1}
      data-row={props.index}
      className={classNames(
        props.className,
        item.className,
        item.isRoot && "tree-root",
        selected && "tree-item-selected",
      )}
      style={{ top: props.index * ROW_HEIGHT_PX }}
    >
      <div
        className={classNames("item-content", item.dragItemId && isDragged(item.dragItemId) && "is-dragging")}
        style={{ paddingLeft: props.indentPx }}
      >
        {selected && !props.picker && <TreeSelectionHighlight errorText={errorText} />}
        {!item.isRoot && !item.icon && (
          <span className="expand-icon">{expanded !== undefined && <ChevronRight size={14} />}</span>
        )}
        {item.dragItemId ? (
          <DragItem
            className="item-label"
            dragItemId={item.dragItemId}
            dragItemData={item.dragItemData}
            disabled={!!edit}
            childRender={() => label}
            snapRender={({ movePos }) => (
              <TreeItemDragPreview name={item.label} top={movePos.y + 10} left={movePos.x + 10} />
            )}
          />
        ) : (
          <div className="item-label">{label}</div>
        )}
      </div>
    </div>
  );
});
