import { pick } from "es-toolkit";
import { action, computed, makeObservable, observableRef } from "mobx";
import type { Disposer } from "../../../base/index.ts";
import { getScrollContainer } from "../controls/getScrollContainer.ts";
import { autoScroll } from "./autoScroll.ts";
import { DndAttr, DndClass, type DndHooks, type DragStatus, NO_TARGET, type Point } from "./dndStatus.ts";
import { findDropTarget, getDropGroupFromPoint } from "./hitTest.ts";

const MIN_MOVE_PIXELS_TO_START = 5;

/** The release that ends a drag is no click on what lies under it. */
function swallowClick(): void {
  const swallow = (event: Event) => event.stopPropagation();
  window.addEventListener("click", swallow, true);
  setTimeout(() => window.removeEventListener("click", swallow, true));
}

/**
 * Follows the mouse from a press on a drag item to its release. The drag doesn't depend on the item's view, which a
 * long list drops when it scrolls away.
 */
class DndSession {
  /** Replaced at every move. Views that only care what is dragged read the derived members. */
  status: DragStatus | null = null;
  /** Set by the provider; without them nothing can be dragged. */
  hooks: DndHooks | null = null;

  private listeners: AbortController | undefined;
  private stopScrolling: Disposer | undefined;

  constructor() {
    makeObservable<this, "setStatus">(this, {
      status: observableRef,
      isDragging: computed,
      dragItemId: computed,
      dragItemData: computed,
      setStatus: action,
    });
  }

  get isDragging(): boolean {
    return this.status !== null;
  }

  /** Empty while nothing is dragged. */
  get dragItemId(): string {
    return this.status?.dragItemId ?? "";
  }

  get dragItemData(): unknown {
    return this.status?.dragItemData;
  }

  press(dragItemId: string, dragItemData: unknown, start: Point): void {
    this.cancel();
    this.listeners = new AbortController();
    const options = { capture: true, signal: this.listeners.signal };
    const follow = ({ clientX: x, clientY: y, buttons }: MouseEvent) => {
      // The button was released where the page couldn't see it.
      if (buttons === 0) return this.cancel();
      const farEnough = Math.max(Math.abs(x - start.x), Math.abs(y - start.y)) >= MIN_MOVE_PIXELS_TO_START;
      if (!this.status && farEnough)
        this.start({ dragItemId, dragItemData, dropGroupId: "", movePos: start, ...NO_TARGET });
      this.move({ x, y });
    };
    document.addEventListener("mousemove", follow, options);
    document.addEventListener("mouseup", () => this.release(), options);
    document.addEventListener("keydown", (event) => this.cancelOnEscape(event), options);
    // The browser would drag a picture in the item itself, and send no more moves.
    document.addEventListener("dragstart", (event) => event.preventDefault(), options);
    // Safari would select what lies between, although the item itself can't be selected.
    document.addEventListener("selectstart", (event) => event.preventDefault(), options);
  }

  cancel(): void {
    const status = this.end();
    if (status) this.hooks?.onCancel(status);
  }

  private start(status: DragStatus): void {
    if (!this.hooks?.beforeDragStart(status)) return this.cancel();
    this.setStatus(status);
    this.hooks.onDragStart(status);
  }

  private move(movePos: Point): void {
    this.stopScrolling?.();
    const group = this.aim(movePos);
    // Scrolling brings other rows under a pointer that rests.
    if (group) this.stopScrolling = autoScroll(getScrollContainer(group), movePos.y, () => this.aim(movePos));
  }

  /** Finds the target at that point, and gives its group. */
  private aim(movePos: Point): Element | null {
    const { hooks, status: before } = this;
    if (!hooks || !before) return null;
    const group = getDropGroupFromPoint(movePos.x, movePos.y);
    const dropGroupId = group?.getAttribute(DndAttr.DropGroupId) ?? "";
    const status = { ...before, ...NO_TARGET, dropGroupId, movePos };
    if (group) {
      const found = findDropTarget(group, status);
      // Over the dragged item itself the target stays what it was.
      const overItself = found.dropItemId === status.dragItemId;
      const target = overItself ? before : hooks.beforeDragStatusChanged({ ...status, ...found });
      Object.assign(status, pick(target, ["dropItemId", "dropItemData", "dropPosType"]));
    }
    this.setStatus(status);
    hooks.onDragStatusChanged(status);
    return group;
  }

  private release(): void {
    const status = this.end();
    if (!status) return;
    swallowClick();
    if (status.dropItemId && status.dropPosType) this.hooks?.onDrop(status);
    else this.hooks?.onCancel(status);
  }

  private cancelOnEscape(event: KeyboardEvent): void {
    if (event.key !== "Escape" || !this.status) return;
    event.preventDefault();
    event.stopPropagation();
    this.cancel();
  }

  /** Gives the last status, if the press had become a drag. */
  private end(): DragStatus | null {
    const { status } = this;
    this.listeners?.abort();
    this.stopScrolling?.();
    if (status) this.setStatus(null);
    return status;
  }

  private setStatus(status: DragStatus | null): void {
    this.status = status;
    document.body.classList.toggle(DndClass.Dragging, status !== null);
  }
}

/** A page has one mouse, and so one drag. */
export const dnd = new DndSession();
