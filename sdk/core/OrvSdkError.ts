import { Logger } from "../../base/index.ts";

/** Codes of failures found on this side. */
export const Code = {
  Ok: 200,
  InvalidParams: 400,
  AuthError: 401,
  Forbidden: 403,
  NotFound: 404,
  /** Something else has been stored since what the change is based on. */
  Conflict: 409,
  LimitError: 413,
  Internal: 500,
  Network: 600,
  Container: 700,
  Assert: 800,
} as const;

/** Kinds of failures found on this side. */
export const Extern = {
  /** An HTTP status other than 200. A request without any answer has `Code.Network` instead. */
  Network: "network",
  Encrypt: "encrypt",
  Sync: "sync",
  /** A folder of that name is there already. */
  Exists: "Exists",
  Validator: "Validator",
  TooLarge: "TooLarge",
  AccountNotMath: "AccountNotMatch",
  AccountNotVerified: "AccountNotVerified",
} as const;

/** Return codes of the servers that the client acts on. */
export const ServerCode = {
  TokenExpired: 301,
  TooOften: 429,
  InvalidParams: 2000,
  NotExistError: 2004,
  Permission: 2005,
  UnzipError: 2006,
  Password: 31002,
} as const;

/** Extern codes of the servers that the client acts on. */
export const ServerExtern = {
  UploadNoteData: "OrvErrorUploadNoteData",
  UploadEditorData: "OrvErrorEditorUploadData",
  ServerNotMatch: "OrvErrorServerNotMatch",
  DeviceNoVerified: "OrvErrorLoginDeviceNoVerified",
  CaptchaInvalid: "OrvErrorInvalidCaptcha",
  RateLimit: "OrvErrorRateLimit",
  OssHasNoNoteData: "4001",
  UploadFileExceedLimit: "OrvErrorUploadFileExceedLimit",
  ValueChanged: "OrvErrorValueChanged",
  NoteProtected: "OrvErrorNoteProtected",
  NewerNoteData: "OrvErrorNewerNoteData",
  /** The message lists the sign-in ids that nobody has. */
  NoAccount: "OrvErrorNoAccount",
} as const;

/** The plain form in which an error travels between the worker and the pages. */
export interface ErrorResult {
  code: number;
  msg: string;
  extern: string;
  server: boolean;
  data?: unknown;
}

/** The one error of the data layer. Callers decide by `code` and `extern`, never by the message. */
export class OrvSdkError extends Error {
  static readonly Code = Code;
  static readonly Extern = Extern;
  static readonly ServerCode = ServerCode;
  static readonly ServerExtern = ServerExtern;

  override readonly name = "OrvSdkError";

  /** @param server Whether a server gave the error. */
  constructor(
    readonly code: number,
    readonly msg: string,
    readonly extern = "",
    readonly server = false,
    readonly data?: unknown,
  ) {
    super(msg);
  }

  static error(code: number, msg: string, extern = "", server = false, data?: unknown): OrvSdkError {
    return new OrvSdkError(code, msg, extern, server, data);
  }

  static notFound(msg: string, extern = "", server = false): OrvSdkError {
    return new OrvSdkError(Code.NotFound, msg, extern, server);
  }

  static internal(msg: string, extern = "", server = false): OrvSdkError {
    return new OrvSdkError(Code.Internal, msg, extern, server);
  }

  static invalidParams(msg: string, extern = "", server = false): OrvSdkError {
    return new OrvSdkError(Code.InvalidParams, msg, extern, server);
  }

  /** The limit goes along, so that people can be told. */
  static tooLarge(msg: string, limitBytes: number): OrvSdkError {
    return new OrvSdkError(Code.InvalidParams, msg, Extern.TooLarge, false, limitBytes);
  }

  static forbid(msg: string, extern = "", server = false): OrvSdkError {
    return new OrvSdkError(Code.Forbidden, msg, extern, server);
  }

  static container(msg: string, extern = "", server = false): OrvSdkError {
    return new OrvSdkError(Code.Container, msg, extern, server);
  }

  /** The failure itself when it is ours, else an internal error with its message. */
  static from(failure: unknown): OrvSdkError {
    if (failure instanceof OrvSdkError) return failure;
    return OrvSdkError.internal(failure instanceof Error ? failure.message : String(failure));
  }

  static assert(condition: unknown, msg = "assert"): asserts condition {
    if (!condition) throw new OrvSdkError(Code.Assert, msg);
  }

  static checkParam(condition: unknown, msg = "invalid params"): asserts condition {
    if (!condition) throw OrvSdkError.invalidParams(msg);
  }

  /** Whether a server has answered that the object is not, or no longer, there for this user. */
  static isRefusal(failure: unknown): boolean {
    if (!(failure instanceof OrvSdkError) || !failure.server) return false;
    return failure.code === ServerCode.Permission || failure.code === ServerCode.NotExistError;
  }

  static isAccountNotMatchError(failure: unknown): boolean {
    if (!(failure instanceof OrvSdkError) || failure.extern !== Extern.AccountNotMath) return false;
    Logger.warn(`account not match: ${failure.message}`);
    return true;
  }

  static isPasswordError(failure: unknown): boolean {
    if (!(failure instanceof OrvSdkError) || failure.code !== ServerCode.Password) return false;
    Logger.warn("userId or password invalid");
    return true;
  }

  static isUploadFileExceedLimitError(failure: unknown): boolean {
    if (!(failure instanceof OrvSdkError) || failure.extern !== ServerExtern.UploadFileExceedLimit) return false;
    Logger.warn(`upload file exceed limit: ${failure.message}`);
    return true;
  }

  static isCaptchaInvalidError(failure: unknown): boolean {
    if (!(failure instanceof OrvSdkError) || failure.extern !== ServerExtern.CaptchaInvalid) return false;
    Logger.warn("captcha invalid");
    return true;
  }

  static isNetworkError(failure: unknown): boolean {
    return failure instanceof OrvSdkError && failure.code === Code.Network;
  }

  result(): ErrorResult {
    const { code, msg, extern, server, data } = this;
    return data === undefined ? { code, msg, extern, server } : { code, msg, extern, server, data };
  }
}
