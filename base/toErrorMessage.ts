/** The message of whatever was thrown. Errors that crossed a context are plain records with a `message`. */
export function toErrorMessage(error: unknown): string {
  if (typeof error === "object" && error !== null && "message" in error && typeof error.message === "string") {
    return error.message;
  }
  return typeof error === "string" ? error : (JSON.stringify(error) ?? "");
}
