import { codePoint } from "dingbat-to-unicode";

/** Bullets and marks of Wingdings, as most systems can show them. */
const USUAL_SIGNS: Record<string, string> = {
  "\uf06c": "●",
  "\uf06e": "■",
  "\uf071": "❑",
  "\uf076": "❖",
  "\uf0a7": "▪",
  "\uf0a8": "□",
  "\uf0d8": "➢",
  "\uf0e0": "→",
  "\uf0fc": "✓",
  "\uf0fe": "☑",
};

/** Whose letters are signs. */
export const SIGN_FONT = /^(?:Symbol|Webdings|Wingdings)/;

/** To where office files keep the signs of such a font, from where letters have their place. */
export const moveSigns = (text: string) =>
  text.replaceAll(/[!-\u00ff]/g, (letter) => String.fromCharCode(0xf000 + letter.charCodeAt(0)));

/** Office files name a sign by its place in a font, which many systems lack. Without a font it is taken for a usual sign. */
export const readSigns = (text: string, font = "") =>
  text.replace(/[\uf020-\uf0ff]/g, (sign) => {
    const usual = USUAL_SIGNS[sign];
    const named = codePoint(font, sign.charCodeAt(0) & 0xff)?.string;
    return (font === "Wingdings" ? (usual ?? named) : (named ?? usual)) ?? "•";
  });
