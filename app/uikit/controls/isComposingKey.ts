import type { KeyboardEvent } from "react";
import { isAndroid } from "../../../base/index.ts";

/**
 * Whether the key belongs to an input method, like the Enter that confirms a candidate. Some browsers end the
 * composition before they report that key; they mark it with the code 229. On Android each word is composed, and keys
 * without that mark are meant as such.
 */
export function isComposingKey({ nativeEvent }: KeyboardEvent): boolean {
  return nativeEvent.which === 229 || (nativeEvent.isComposing && !isAndroid());
}
