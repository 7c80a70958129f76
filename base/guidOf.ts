import { toGuid } from "./newGuid.ts";

/** Odd numbers with about as many ones as zeros. */
const FACTORS = [0x9e3779b1, 0x85ebca77, 0xc2b2ae3d, 0x27d4eb2f];

/** The same guid for the same text, on every device. It is no protection against a text that is made to collide. */
export function guidOf(text: string): string {
  const parts = FACTORS.map((factor) => {
    let hash = factor;
    for (let at = 0; at < text.length; at++) {
      hash = Math.imul(hash ^ text.charCodeAt(at), factor);
      hash ^= hash >>> 15;
    }
    return (hash >>> 0).toString(16).padStart(8, "0");
  });
  return toGuid(parts.join(""));
}
