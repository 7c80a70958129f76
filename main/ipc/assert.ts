/** Fails with the code "Assert". */
export function assert(condition: unknown, message = ""): asserts condition {
  if (!condition) throw Object.assign(new Error(message), { code: "Assert" });
}
