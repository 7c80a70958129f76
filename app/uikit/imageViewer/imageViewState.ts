import { clamp } from "es-toolkit";

export const MIN_SCALE = 10;
export const MAX_SCALE = 500;

interface Size {
  width: number;
  height: number;
}

/** A picture in the viewer. Scales are per cent of the natural `width` and `height`; offsets are pixels. */
export interface ImageViewState extends Size {
  loaded: boolean;
  /** The scale at which the picture fits its area. */
  defaultScale: number;
  /** 0 until the user zooms. */
  currentScale: number;
  /** The largest offsets that keep the picture over its area. */
  maxDx: number;
  maxDy: number;
  dx: number;
  dy: number;
}

export const initialImageView: ImageViewState = {
  loaded: false,
  width: 0,
  height: 0,
  defaultScale: 100,
  currentScale: 0,
  maxDx: 0,
  maxDy: 0,
  dx: 0,
  dy: 0,
};

export function shownScale(view: ImageViewState): number {
  return view.currentScale || view.defaultScale;
}

/** A tenth more or less, but at least one per cent. A step across the natural size stops there. */
export function stepScale(scale: number, direction: 1 | -1): number {
  const stepped = scale + direction * Math.max(Math.floor(scale / 10), 1);
  if ((scale - 100) * (stepped - 100) < 0) return 100;
  // A huge picture fits below the least scale, and shrinking must not enlarge it.
  return direction > 0 ? Math.min(stepped, MAX_SCALE) : Math.max(stepped, Math.min(scale, MIN_SCALE));
}

function moveTo(view: ImageViewState, dx: number, dy: number): ImageViewState {
  return { ...view, dx: clamp(dx, -view.maxDx, view.maxDx), dy: clamp(dy, -view.maxDy, view.maxDy) };
}

/** The view at a scale in an area of this size, moved back where the picture's edge would leave the area's. */
export function applyScale(view: ImageViewState, currentScale: number, area: Size): ImageViewState {
  const factor = (currentScale || view.defaultScale) / 100;
  const maxDx = Math.max((view.width * factor - area.width) / 2, 0);
  const maxDy = Math.max((view.height * factor - area.height) / 2, 0);
  return moveTo({ ...view, currentScale, maxDx, maxDy }, view.dx, view.dy);
}

/** One move of the pointer: a slow one is followed, a fast one carries further. */
export function dragBy(view: ImageViewState, x: number, y: number): ImageViewState {
  const carried = (distance: number) => distance * Math.max(Math.log(Math.abs(distance)), 1);
  return moveTo(view, view.dx + carried(x), view.dy + carried(y));
}
