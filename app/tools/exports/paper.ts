/** Pixels between the margins of an A4 sheet: 0.4 inches on each side, and 96 pixels to the inch. */
export const PAPER = { widthPx: 717, heightPx: 1045 } as const;
