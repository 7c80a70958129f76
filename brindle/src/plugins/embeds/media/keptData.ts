// An embed's data is read from its element, which fills in defaults and knows nothing of a newer version's fields. So that
// a change to the block alone, such as a comment, leaves the data to the letter, the element keeps what it was drawn from.
import { isEqual } from "es-toolkit";
import type { EmbedData } from "../../../../../commons/index.ts";

const kept = new WeakMap<HTMLElement, { stored: EmbedData; shown: EmbedData }>();

/** `shown` is what the element reads as, now that it has been drawn from `stored`. */
export function keepData(element: HTMLElement, stored: EmbedData, shown: EmbedData): void {
  kept.set(element, { stored, shown });
}

/** The data that the element was drawn from, unless it has been changed since. */
export function getDataToSave<Data extends EmbedData>(element: HTMLElement, shown: Data): Data {
  const last = kept.get(element);
  return last && isEqual(last.shown, shown) ? (structuredClone(last.stored) as Data) : shown;
}
