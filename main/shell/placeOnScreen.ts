import type { Bounds } from "./Shell.ts";

/**
 * Centres bounds without a position, and brings back ones whose screen has been unplugged.
 * @param areas The work area of each screen, the primary one's first.
 */
export function placeOnScreen(bounds: Bounds, areas: Required<Bounds>[]): Required<Bounds> {
  const { x, y, width, height } = bounds;
  if (x !== undefined && y !== undefined) {
    const middle = x + width / 2;
    const shows = (area: Required<Bounds>) =>
      middle >= area.x && middle < area.x + area.width && y >= area.y - height / 2 && y < area.y + area.height;
    if (areas.some(shows)) return { x, y, width, height };
  }
  const primary = areas[0] ?? { x: 0, y: 0, width, height };
  return {
    x: primary.x + Math.max(0, Math.round((primary.width - width) / 2)),
    y: primary.y + Math.max(0, Math.round((primary.height - height) / 2)),
    width,
    height,
  };
}
