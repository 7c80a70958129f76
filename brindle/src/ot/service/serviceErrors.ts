/** An error that the editing service reports by number in a frame {err}. */
interface ServiceError {
  err: number;
  name: string;
  msg: string;
}

export const AuthError: ServiceError = { err: 1001, name: "AuthError", msg: "user auth error" };
export const PermissionError: ServiceError = {
  err: 1002,
  name: "PermissionError",
  msg: "you don't have required permission",
};
export const MaxUserError: ServiceError = { err: 1003, name: "MaxUserError", msg: "Too many user connected" };
export const RequestReloadError: ServiceError = {
  err: 1004,
  name: "RequestReloadError",
  msg: "document server changed, reload it",
};
export const DocIdError: ServiceError = {
  err: 1005,
  name: "DocIdError",
  msg: "app id must be at least 2 chars, doc id must be at least 5 chars",
};
export const FileExtError: ServiceError = { err: 1028, name: "FileExtError", msg: "upload file ext not allowed" };

const SERVICE_ERRORS = [AuthError, PermissionError, MaxUserError, RequestReloadError, DocIdError, FileExtError];

export type NumberedError = Error & { code: number };

export function toNumberedError({ err, msg }: ServiceError): NumberedError {
  return Object.assign(new Error(msg), { code: err });
}

/** The name of an error number; "" for one that the service does not use. */
export function toReadableErrorCode(code: number | string): string {
  return SERVICE_ERRORS.find(({ err }) => err === Number(code))?.name ?? "";
}
