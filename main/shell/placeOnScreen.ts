import type { Bounds } from "./Shell.ts";

type Area = Required<Bounds>;

/** Room for the title bar that the system may draw above a window. */
const TITLE_BAR_PX = 40;

/** Windows adds unseen borders to a window: one that fills half the screen is this much larger than it looks. */
const UNSEEN_BORDERS_PX = 16;

/**
 * Leaves a window where it is, unless it has no place yet, or its title bar would be out of reach there: its screen has
 * been unplugged, or is smaller now. Such a one is centred, and no larger than the screen. If only the X would be out of
 * reach, the window comes in as far as it takes.
 * @param areas The work area of each screen, the primary one's first.
 * @param isFramed Whether the system may draw the title bar above the bounds, not within them.
 */
export function placeOnScreen(bounds: Bounds, areas: Area[], isFramed: boolean): Area {
  const { x, y, width, height } = bounds;
  if (x !== undefined && y !== undefined) {
    const place = { x, y, width, height };
    if (isWithinReach(place, areas, isFramed)) return { ...place, x: x - measureHiddenEnd(place, areas) };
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

/** How far the end of the title bar is off the screens beside it, if the X is there and not at the start as on a Mac. */
function measureHiddenEnd({ x, y, width }: Area, areas: Area[]): number {
  const beside = areas.filter((area) => y >= area.y && y < area.y + area.height);
  const hidden = x + width - Math.max(...beside.map((area) => area.x + area.width));
  return process.platform !== "darwin" && hidden > UNSEEN_BORDERS_PX ? hidden : 0;
}

function isWithinReach({ x, y, width, height }: Area, areas: Area[], isFramed: boolean): boolean {
  const middle = x + width / 2;
  const screen = areas.find(
    (area) => middle >= area.x && middle < area.x + area.width && y >= area.y && y < area.y + area.height,
  );
  if (!screen) return false;
  // Full screen by the window manager's own command looks like that.
  if (isFramed && width >= screen.width && height >= screen.height) return false;
  // Wherever a Wayland window is, this is what it was told.
  if (isFramed && y === screen.y && height < screen.height) return false;
  // A window may span several screens.
  const room = Math.max(...areas.map((area) => area.x + area.width)) - Math.min(...areas.map((area) => area.x));
  return width <= room + UNSEEN_BORDERS_PX && areas.some((area) => height <= area.height + UNSEEN_BORDERS_PX);
}
