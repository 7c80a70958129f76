/*
 * Gives a widget one popover that is made with it, and passes hiding, visibility, events and
 * pointer moves on to it. Destroying drops the popover's present box but keeps the object, so
 * `create` can be called on it again.
 */
import type { Disposer } from "../../../base/index.ts";
import { Hidable } from "../interface/widgets.ts";
import { Popover, type PopoverEvent } from "./Popover.ts";

/** What menus and toolbars share: one popover for life. */
export abstract class PopoverWidget extends Hidable {
  readonly popover = new Popover();

  hide(force?: boolean): void {
    this.popover.hide(force);
  }

  quickHide(): void {
    this.popover.quickHide();
  }

  isVisible(): boolean {
    return this.popover.isVisible();
  }

  destroy(): void {
    this.popover.destroy();
  }

  on(name: PopoverEvent, listener: (popover: Popover) => void): Disposer {
    return this.popover.on(name, listener);
  }

  handleMouseMove(event: MouseEvent): boolean {
    return this.popover.handleMouseMove(event);
  }
}
