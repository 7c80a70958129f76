type FailureListener = (message: string) => void;

const ASSERT_CODE = "Assert";
const listeners = new Set<FailureListener>();
let watchingWindow = false;

/** Throws an error with the code "Assert" when the condition does not hold. */
export function assert(condition: unknown, message = "assertion failed"): asserts condition {
  if (condition) return;
  const error = Object.assign(new Error(message), { code: ASSERT_CODE });
  (Error as { captureStackTrace?: (error: Error, above: unknown) => void }).captureStackTrace?.(error, assert);
  throw error;
}

/** The listener hears of failed assertions that nobody in this window caught. */
export function addAssertionFailureListener(listener: FailureListener): void {
  listeners.add(listener);
  if (watchingWindow || typeof window === "undefined") return;
  watchingWindow = true;
  window.addEventListener("error", (event) => {
    if ((event.error as { code?: unknown } | null | undefined)?.code !== ASSERT_CODE) return;
    for (const notify of Array.from(listeners)) notify(event.message);
  });
}

export function removeAssertionFailureListener(listener: FailureListener): void {
  listeners.delete(listener);
}
