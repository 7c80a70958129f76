/** Zero-width space: gives the caret a place to stand beside an inline box. */
export { FILL_CHAR } from "../../../commons/index.ts";
export const FILL_CHAR_REG = /\u200B/gi;

/** No-break space: a space that the page does not collapse. */
export const SPACE_CHAR = "\u00A0";
export const SPACE_CHAR_REG = /\u00A0/gi;
