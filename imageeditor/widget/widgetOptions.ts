import type { Disposer, Emitter } from "../../base/index.ts";
import type { MENUS } from "../model/EditSession.ts";
import type { SelectionStyle } from "../model/gestures.ts";

type Menu = (typeof MENUS)[number];

export interface WidgetOptions {
  includeUI: {
    /** The picture's address, and what a screen reader calls it. */
    loadImage: { path: string; name: string };
    /** In units of CSS. Without it the widget fills its parent. */
    uiSize?: { width: string; height: string };
    /** At the right unless told otherwise. */
    menuBarPosition?: "left" | "right";
    /** The menus to offer, in their order. Without it, all. */
    menu?: readonly Menu[];
    /** The one that is open at the start. */
    initMenu?: Menu;
  };
  selectionStyle: SelectionStyle;
}

/** Each tells how many steps there now are to undo, or to redo. */
export interface WidgetEvents {
  undoStackChanged: [length: number];
  redoStackChanged: [length: number];
}

export type EventProps = {
  [Name in keyof WidgetEvents as `on${Capitalize<Name>}`]?: (...args: WidgetEvents[Name]) => void;
};

/** Binds every function that is named as "onUndoStackChanged" is to its event. */
export function bindEventProps(events: Emitter<WidgetEvents>, props: EventProps): Disposer {
  const bindings = Object.entries(props).flatMap(([key, handler]) => {
    const [, first, rest] = /^on([A-Z])([A-Za-z]+)$/.exec(key) ?? [];
    return first && handler ? events.on(`${first.toLowerCase()}${rest}` as keyof WidgetEvents, handler) : [];
  });
  return () => {
    for (const unbind of bindings) unbind();
  };
}
