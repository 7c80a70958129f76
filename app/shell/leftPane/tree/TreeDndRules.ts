import type { DocEntity } from "../../../../sdk/index.ts";
import type { AppStore } from "../../../store/AppStore.ts";
import { logFailure } from "../../../uikit/notices/logFailure.ts";
import { toastOnError } from "../../../uikit/notices/toast.ts";
import { canMoveNotes } from "../../../store/notes/noteRights.ts";
import { type DndHooks, type DragStatus, type DropTarget, NO_TARGET } from "../../../uikit/dnd/dndStatus.ts";
import { asDragData, createFolderDragItemId, createTagDragItemId, type DragData } from "../../../viewkit/dragData.ts";
import { DropMarker } from "../../../uikit/dnd/DropMarker.ts";
import { changeFolderPath, changeNotePath, changeTagPath } from "../../../viewkit/dropMoves.ts";
import { getDragItemDom } from "../../../uikit/dnd/hitTest.ts";

/** A closed row opens when the pointer has rested on its middle for this long. */
const AUTO_EXPAND_MS = 1000;

type RowData = Exclude<DragData, { type: "noteList" }>;

function asRowData(data: unknown): RowData | undefined {
  const row = asDragData(data);
  return row?.type === "noteList" ? undefined : row;
}

function nodeIdOf(row: RowData): string {
  return row.type === "folderList" ? row.folder.location : row.tag.tagGuid;
}

/** The place before the row's first child, if it has one. */
function beforeFirstChild(row: RowData): DropTarget | undefined {
  const target = (dropItemId: string, dropItemData: RowData): DropTarget => ({
    dropItemId,
    dropItemData,
    dropPosType: "previous",
  });
  if (row.type === "folderList") {
    const folder = row.folder.children?.[0];
    return folder && target(createFolderDragItemId(folder), { type: "folderList", folder });
  }
  const tag = row.tag.children?.[0];
  return tag && target(createTagDragItemId(tag, false), { type: "tagList", tag });
}

/** Who may drag notes, folders and a team's tags, how the trees answer meanwhile, and what a drop does. */
export class TreeDndRules implements DndHooks {
  private readonly marker = new DropMarker();
  private expandTimer: ReturnType<typeof setTimeout> | undefined;
  /** The notes on their way. The list may be replaced before they arrive. */
  private notes: readonly DocEntity[] = [];
  /** Comes back when a drag of notes is cancelled. */
  private selectionBefore: readonly DocEntity[] | undefined;
  /** The dragged row, if it was open. It is closed for the drag, so that nothing below it can be a target. */
  private closedRow: RowData | undefined;

  constructor(private readonly store: AppStore) {}

  beforeDragStart({ dragItemData }: DragStatus): boolean {
    const { kb, user } = this.store;
    const dragged = asDragData(dragItemData);
    if (!kb || !user) return false;
    if (dragged?.type !== "noteList") return kb.kb.isSuper;
    return canMoveNotes(this.notesToMove(dragged.note), kb.kb, user.account);
  }

  onDragStart({ dragItemData }: DragStatus): void {
    const dragged = asDragData(dragItemData);
    if (dragged?.type === "noteList") {
      const { noteList } = this.store;
      this.selectionBefore = noteList.selectedNotes;
      this.notes = this.notesToMove(dragged.note);
      noteList.setSelectedNotes([...this.notes]);
    } else if (dragged && this.isExpanded(dragged)) {
      this.closedRow = dragged;
      this.setExpanded(dragged, false);
    }
  }

  /** A folder or tag that is dropped below or on an open row becomes its first child. */
  beforeDragStatusChanged(status: DragStatus): DropTarget {
    const row = asRowData(status.dropItemData);
    const belowOrOn = status.dropPosType === "next" || status.dropPosType === "inner";
    if (!asRowData(status.dragItemData) || !row || !belowOrOn || !this.isExpanded(row)) return status;
    const target = beforeFirstChild(row) ?? status;
    return target.dropItemId === status.dragItemId ? NO_TARGET : target;
  }

  onDragStatusChanged({ dragItemData, dropItemId, dropItemData, dropPosType }: DragStatus): void {
    clearTimeout(this.expandTimer);
    const row = asRowData(dropItemData);
    const element = row && getDragItemDom(document, dropItemId);
    if (!row || !element) return this.marker.hide();
    this.marker.show(element, dropPosType, !!asRowData(dragItemData));
    if (dropPosType === "inner" && beforeFirstChild(row) && !this.isExpanded(row)) {
      this.expandTimer = setTimeout(() => this.setExpanded(row, true), AUTO_EXPAND_MS);
    }
  }

  onDrop({ dragItemData, dropItemData, dropPosType }: DragStatus): void {
    const { store, notes } = this;
    const dragged = asDragData(dragItemData);
    const target = asRowData(dropItemData);
    this.cleanUp();
    if (!dragged || !target) return;

    const to = nodeIdOf(target);
    if (dragged.type === "noteList") {
      toastOnError(changeNotePath(store, notes, target.type === "folderList" ? { category: to } : { tags: to }));
    } else if (dragged.type === target.type) {
      const change = dragged.type === "folderList" ? changeFolderPath : changeTagPath;
      logFailure(change(store, nodeIdOf(dragged), to, dropPosType), "Failed to move a folder");
    }
  }

  onCancel(): void {
    if (this.selectionBefore) this.store.noteList.setSelectedNotes([...this.selectionBefore]);
    this.cleanUp();
  }

  private notesToMove(note: DocEntity): readonly DocEntity[] {
    const { selectedNotes } = this.store.noteList;
    return selectedNotes.some(({ docGuid }) => docGuid === note.docGuid) ? selectedNotes : [note];
  }

  private isExpanded(row: RowData): boolean {
    const { trees } = this.store;
    return (row.type === "folderList" ? trees.expandedFolders : trees.expandedTags).includes(nodeIdOf(row));
  }

  private setExpanded(row: RowData, expanded: boolean): void {
    const { trees } = this.store;
    const id = nodeIdOf(row);
    const change = (ids: readonly string[]) => [...ids.filter((other) => other !== id), ...(expanded ? [id] : [])];
    if (row.type === "folderList") trees.setExpandedFolders(change(trees.expandedFolders));
    else trees.setExpandedTags(change(trees.expandedTags));
  }

  private cleanUp(): void {
    clearTimeout(this.expandTimer);
    this.marker.hide();
    if (this.closedRow) this.setExpanded(this.closedRow, true);
    this.closedRow = undefined;
    this.selectionBefore = undefined;
    this.notes = [];
  }
}
