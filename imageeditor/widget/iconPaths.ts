import type { IconName } from "../model/PictureObject.ts";

export const ICON_SIDE = 24;

/** The icons that can be put on a picture, as SVG paths that fill a square of `ICON_SIDE`. */
export const ICON_PATHS: Record<IconName, string> = {
  Arrow: "M0 10.5h18.3l-7.4-7.4L13 1l11 11-11 11-2.1-2.1 7.4-7.4H0z",
  Arrow2: "M0 8h13V1l11 11-11 11v-7H0z",
  Arrow3: "M0 22C1 12 6 7.5 14 7V1l10 9.5L14 20v-6C8 14 3.5 16 0 22z",
  Star: "m12 0 3 9h9l-7.3 5.7 2.7 9.3-7.4-5.7L4.6 24l2.7-9.3L0 9h9z",
  Star2: "m12 0 2.5 6 6-2.5-2.5 6 6 2.5-6 2.5 2.5 6-6-2.5-2.5 6-2.5-6-6 2.5 2.5-6L0 12l6-2.5-2.5-6 6 2.5z",
  Polygon: "M6 1.5h12L24 12l-6 10.5H6L0 12z",
  Location: "M12 24C7 18 3 13.5 3 9a9 9 0 0 1 18 0c0 4.5-4 9-9 15zm0-18.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7z",
  Heart: "M12 23C5 17 0 13 0 7.5 0 1 9-1 12 5.5 15-1 24 1 24 7.5 24 13 19 17 12 23z",
  Bubble: "M3 1h18a3 3 0 0 1 3 3v11a3 3 0 0 1-3 3H11l-6 6v-6H3a3 3 0 0 1-3-3V4a3 3 0 0 1 3-3z",
};
