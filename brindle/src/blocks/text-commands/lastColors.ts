/** The colours last applied to a text, which the colour shortcuts apply again. All editors of a window share them. */
import * as storage from "../../utils/storage.ts";

const TEXT_COLOR_KEY = "editor-textColor";
const BACKGROUND_COLOR_KEY = "editor-backgroundColor";

export function setLastTextColor(color: string): void {
  storage.set(TEXT_COLOR_KEY, color);
}

export function setLastBackgroundColor(color: string): void {
  storage.set(BACKGROUND_COLOR_KEY, color);
}

export function getLastTextColor(): string {
  return readColor(TEXT_COLOR_KEY) ?? "style-color-0";
}

export function getLastBackgroundColor(): string {
  return readColor(BACKGROUND_COLOR_KEY) ?? "style-bg-color-2";
}

function readColor(key: string): string | undefined {
  const color = storage.get(key);
  return typeof color === "string" && color !== "" ? color : undefined;
}
