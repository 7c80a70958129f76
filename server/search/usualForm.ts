import { withoutExtraMarks } from "../../base/index.ts";

/** A vowel or another mark of Arabic or Hebrew, or the dot below a Hindi letter, which people mostly leave out. */
export const POINT = String.raw`(?:(?=\p{M})[\p{scx=Arabic}\p{scx=Hebrew}\u093c])`;
const POINTS = new RegExp(POINT, "gu");
/** An emoji's, which would become a part of the next word. */
const MARKS_OF_NO_LETTER = /(?<![\p{L}\p{M}])\p{M}+/gu;
/** Where a line may end: Khmer texts have them between most words, and also within long ones. */
const UNSEEN_BLANKS = /(?<=[\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}])\u200B+/gu;
/** Letters that aren't another one and its accent to Unicode, and in the same order those that people type for them. */
const [STROKED, PLAIN] = ["đðħłøŧ", "ddhlot"];
const STROKED_LETTER = new RegExp(`[${STROKED}]`, "gi");

/**
 * Makes one character of a letter and its accents, or of the parts of a Korean syllable, as most programs write them. The
 * time to order marks grows with the square of their number.
 */
export function composeLetters(text: string): string {
  return withoutExtraMarks(text).replaceAll(UNSEEN_BLANKS, "").normalize();
}

/** One form for what people write in several: with a letter and its accent in one character or two, and with or without it. */
export function toUsualForm(text: string): string {
  return withoutAccents(composeLetters(text))
    .replaceAll(POINTS, "")
    .replaceAll(MARKS_OF_NO_LETTER, " ")
    .replaceAll(/[ßẞ]/g, "ss");
}

/**
 * Latin and Greek letters, "ё", and the sign of a Hindi nasal, for which many write a dot. Letters and digits as wide as a
 * Chinese character become usual ones. Keeps every character at its index.
 */
export function withoutAccents(text: string): string {
  return text
    .replaceAll(/[０-９Ａ-Ｚａ-ｚ]/g, (wide) => wide.normalize("NFKC"))
    .replaceAll(/[\u00c0-\u024f\u0370-\u03ffЁё\u1e00-\u1fff]/g, (letter) => letter.normalize("NFD").charAt(0))
    .replaceAll(STROKED_LETTER, (letter) => PLAIN.charAt(STROKED.indexOf(letter.toLowerCase())))
    .replaceAll("ı", "i")
    .replaceAll("\u0901", "\u0902");
}
