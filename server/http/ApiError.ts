/** Return codes of the answer envelope. */
export const CODE = {
  ok: 200,
  tokenExpired: 301,
  invalidMobile: 322,
  wrongSmsCode: 366,
  tooLarge: 413,
  tooOften: 429,
  internal: 500,
  notOffered: 501,
  invalidParams: 2000,
  missing: 2004,
  noRight: 2005,
  damaged: 2006,
  teamHasGroups: 3216,
  noShareLink: 3374,
  noInvite: 30312,
  userIdTaken: 31000,
  wrongPassword: 31002,
  deviceNotVerified: 31004,
} as const;

/** Kinds of failure that clients tell apart within one return code. */
export const EXTERN = {
  deviceNotVerified: "OrvErrorLoginDeviceNoVerified",
  invalidCaptcha: "OrvErrorInvalidCaptcha",
  rateLimit: "OrvErrorRateLimit",
  noteDataMissing: "OrvErrorUploadNoteData",
  editorDataMissing: "OrvErrorEditorUploadData",
  fileTooLarge: "OrvErrorUploadFileExceedLimit",
  valueChanged: "OrvErrorValueChanged",
  noteProtected: "OrvErrorNoteProtected",
  newerNoteData: "OrvErrorNewerNoteData",
  /** The message lists the sign-in ids that nobody has. */
  noAccount: "OrvErrorNoAccount",
} as const;

/** A refusal that the client is meant to see. It travels in the envelope of an HTTP 200 answer. */
export class ApiError extends Error {
  constructor(
    readonly code: number,
    message: string,
    readonly extern = "",
    readonly result?: unknown,
  ) {
    super(message);
  }

  static invalid(message: string): ApiError {
    return new ApiError(CODE.invalidParams, message);
  }

  static missing(what: string): ApiError {
    return new ApiError(CODE.missing, `${what} does not exist`);
  }

  static noRight(action: string): ApiError {
    return new ApiError(CODE.noRight, `You have no right to ${action}`);
  }

  static tooLarge(what: string): ApiError {
    return new ApiError(CODE.tooLarge, `${what} is too large`, EXTERN.fileTooLarge);
  }
}
