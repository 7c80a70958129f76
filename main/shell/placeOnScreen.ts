import type { Bounds } from "./Shell.ts";

/** Room for the title bar that the system may draw above a window. */
const TITLE_BAR_PX = 40;

/**
 * Centres bounds without a position, and brings back ones whose screen has been unplugged, no larger than the screen.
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
  const primary = areas[0];
  if (!primary) return { x: 0, y: 0, width, height };
  const size = { width: Math.min(width, primary.width), height: Math.min(height, primary.height - 2 * TITLE_BAR_PX) };
  return {
    x: primary.x + Math.round((primary.width - size.width) / 2),
    y: primary.y + Math.round((primary.height - size.height) / 2),
    ...size,
  };
}
