import { Emitter } from "../../../base/index.ts";

export const virtualListBus = new Emitter<{ clearFocusedItem: [] }>();

/** Every list on the page drops its keyboard cursor; the selections stay. */
export function clearFocusedItem(): void {
  virtualListBus.emit("clearFocusedItem");
}
