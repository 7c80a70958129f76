import type { KeyboardEvent } from "react";

/**
 * Whether the key belongs to an input method, like the Enter that confirms a candidate. Some browsers end the
 * composition before they report that key; they mark it with the code 229.
 */
export function isComposingKey(event: KeyboardEvent): boolean {
  return event.nativeEvent.isComposing || event.nativeEvent.which === 229;
}
