// The only file that knows the positioning library.
import tippy, { followCursor, type Instance, type Placement, type Props, type ReferenceElement } from "tippy.js";
import type { Editor } from "../editor/Editor.ts";

export { tippy };
export type { Placement };
export type Popup = Instance;
export type PopupProps = Partial<Props>;

/** The library reports a popup hidden when its transition ends, and a transition that never started never ends. */
export const HIDDEN_FALLBACK_MS = 300;
export const TRANSITION_MS = 100;

const POPUP_ROOT = "[data-tippy-root]";

/** Which ancestor a popup has to stay inside. */
export type Overflow = NonNullable<Editor["options"]["popover"]>;

export function createPopup(anchor: Element, props: PopupProps): Popup {
  return tippy(anchor, {
    aria: { content: null, expanded: false },
    // What is in a popup says itself what it is.
    role: "",
    ignoreAttributes: true,
    plugins: [followCursor],
    ...props,
  });
}

/** The box of the innermost popup that holds the element. */
export function closestPopupBox(element: Element): HTMLElement | null {
  return element.closest(POPUP_ROOT);
}

/** By its anchor or its box. */
export function getPopupAt(element: Element | null): Popup | undefined {
  return (element as ReferenceElement | null)?._tippy;
}

export function hasNestedPopup(popup: Popup): boolean {
  return popup.popper.querySelector(POPUP_ROOT) !== null;
}

/** The library keeps the state up to date only on boxes that have an animation. */
export function isInHiddenPopup(element: Element): boolean {
  return element.closest('.tippy-box[data-animation][data-state="hidden"]') !== null;
}

export function getPopupContentBox(popup: Popup): HTMLElement | null {
  return popup.popper.querySelector(".tippy-content");
}

export function isConfined({ refuseOverflow, overflowBoundary }: Overflow): boolean {
  return Boolean(refuseOverflow && overflowBoundary);
}

/**
 * A popup tries the other placements in turn. Where none fits, it covers its anchor rather than leave the window. One above
 * or below its anchor stays there and moves aside, unless `altAxis` has it try others for that, too.
 */
export function getFlipOptions(
  overflow: Overflow,
  fallbackPlacements?: Placement[],
  altAxis = false,
): Props["popperOptions"] {
  const boundary = isConfined(overflow) ? { boundary: overflow.overflowBoundary } : null;
  const fallbacks = fallbackPlacements ?? (boundary ? ["top", "bottom"] : undefined);
  return {
    modifiers: [
      { name: "flip", options: { padding: 5, altAxis, fallbackPlacements: fallbacks, ...boundary } },
      { name: "preventOverflow", options: { padding: 5, altAxis: true, ...boundary } },
    ],
  };
}
