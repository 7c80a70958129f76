import type { Overflow, Placement, PopupProps } from "./positioning.ts";

export interface PopoverOptions extends Overflow {
  /** What the popover's commands act on; it lies in an editor. */
  commandTarget: HTMLElement;
  /** The anchor. */
  popoverTarget: HTMLElement;
  /** A string is markup. */
  content: HTMLElement | string;
  /** Where inside another popover the box goes. It makes this one a child. */
  parentPopover?: HTMLElement | null;
  /** Where the mask goes; by default the body. */
  maskTarget?: HTMLElement | null;
  theme?: string;
  placement?: Placement;
  fallbackPlacements?: Placement[];
  /** In px: along the anchor's edge, and away from it. */
  offset?: [number, number];
  getReferenceClientRect?: () => DOMRect;
  /** In ms: before showing, before hiding. */
  delay?: [number, number];
  arrow?: boolean;
  /** The pointer may enter the box. */
  interactive?: boolean;
  /** A click outside hides it. */
  hideOnClick?: boolean;
  /** Any key hides it. Escape ends there; other keys go on to their target. */
  hideOnKey?: boolean;
  zIndex?: number;
  /** Shows when the pointer rests on the anchor, instead of at once. */
  autoShow?: boolean;
  trigger?: string;
  /** Hides wherever the pointer leaves to. */
  autoHide?: boolean;
  showMask?: boolean;
  followCursor?: PopupProps["followCursor"];
  maxWidth?: number | "none";
  /** The block handle's menu may open while this popover shows. */
  allowsBlockMenu?: boolean;
}
