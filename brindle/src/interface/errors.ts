/** A change was asked of a read-only editor, or of a block that this user may not change. */
export class AccessDeniedError extends Error {
  readonly code = "AccessDenied";

  constructor() {
    super("Access Denied");
  }
}

/** Something that this kind of editor or file cannot do. */
export class NotSupportError extends Error {
  constructor(
    what = "",
    readonly code = "NotSupport",
  ) {
    super(`Not Supported: ${what}`);
  }
}

/** An argument that the operation does not accept. */
export class InvalidParamError extends Error {
  constructor(message = "Invalid Param") {
    super(message);
  }
}

/** What the host's `onError` receives; it tells failures apart by `code`. */
export type EditorError = Error & { code?: string };

export function errorWithCode(message: string, code: string): EditorError {
  return Object.assign(new Error(message), { code });
}

/** Whatever was thrown, as an error. */
export function toError(thrown: unknown): EditorError {
  return thrown instanceof Error ? thrown : new Error(String(thrown));
}
