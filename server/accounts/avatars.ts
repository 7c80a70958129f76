import { createHash } from "node:crypto";
import { html } from "../pages/Markup.ts";

const COLORS = ["#3b78e7", "#1e9e74", "#d9772b", "#8a5cd6", "#d1547c", "#2694ab", "#6b8e23", "#5c6bc0"];

/** First bytes, in hexadecimal, of the formats that can't carry a script. */
const SIGNATURES: [RegExp, string][] = [
  [/^89504e47/, "image/png"],
  [/^ffd8ff/, "image/jpeg"],
  [/^47494638/, "image/gif"],
  [/^424d/, "image/bmp"],
  [/^52494646.{8}57454250/, "image/webp"],
];

/** The media type of a picture by its content; its name and its declared type may lie. */
export function pictureType(bytes: Buffer): string | undefined {
  const start = bytes.toString("hex", 0, 12);
  return SIGNATURES.find(([signature]) => signature.test(start))?.[1];
}

/** An SVG picture for somebody who has uploaded none: their initials on a colour that stays theirs. */
export function initialsAvatar(displayName: string, userGuid: string): string {
  const words = displayName.match(/[\p{L}\p{N}]+/gu) ?? [];
  const initials = words.slice(0, 2).map((word) => String.fromCodePoint(word.codePointAt(0) ?? 32).toUpperCase());
  const color = COLORS[createHash("sha256").update(userGuid).digest().readUInt8() % COLORS.length];
  return html`<svg xmlns="http://www.w3.org/2000/svg" width="96" height="96" viewBox="0 0 96 96">
    <rect width="96" height="96" fill="${color}" />
    <text x="48" y="48" dy="0.35em" text-anchor="middle" fill="#fff" font-size="40" font-family="system-ui, sans-serif">
      ${initials.join("")}
    </text>
  </svg>`.text;
}
