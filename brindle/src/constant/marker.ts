// Sizes of the freehand marker's layer, in px.
export const MARKER_TOOLBAR_HEIGHT = 44;
/** Added on each side of the block's content. */
export const MARKER_WIDTH_EXPAND = 12;
export const MARKER_HEIGHT_EXPAND = 24;
