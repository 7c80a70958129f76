import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { Code, OrvSdkError, ServerCode, ServerExtern } from "../core/OrvSdkError.ts";
import type { SendNotice } from "./syncCallbacks.ts";

interface RefusedUpload {
  kind: "document" | "att" | "cover" | "deleted" | "param" | "tag";
  /** The note that it is or belongs to. A tag has only its knowledge base. */
  note: { kbGuid: string; docGuid?: string | undefined };
  guid: string;
  title: string;
  /** Given when the caller already knows that the failure concerns only this object. */
  reason?: string | undefined;
}

function reasonOf(error: OrvSdkError, kind: RefusedUpload["kind"]): string | undefined {
  if (!error.server) return error.code === Code.NotFound ? "not found" : undefined;
  if (error.code === ServerCode.Permission) return "permission denied";
  if (error.code === ServerCode.NotExistError) return "not on the server";
  if (error.code !== Code.LimitError && error.extern !== ServerExtern.UploadFileExceedLimit) return undefined;
  return kind === "document" ? "html content is too large" : "file is too large";
}

/** Tells of objects that can't be sent. Each is tried again at the next sync, and holds back no other. */
export class RefusedUploads extends BaseInjectClass {
  /**
   * Logs the failure and tells the pages which object it is.
   * @throws the failure unless it is a refusal for good, so that nothing is dropped here that may still go up.
   */
  async skip(cause: unknown, upload: RefusedUpload, send: SendNotice): Promise<void> {
    if (OrvSdkError.isAccountNotMatchError(cause) || OrvSdkError.isPasswordError(cause)) throw cause;
    const error = OrvSdkError.from(cause);
    const { kind, note, guid, title, reason = reasonOf(error, kind) } = upload;
    const outcome = `${reason ?? error.message}, guid: ${guid}, title: ${title}`;
    this.container.get("common.logger").error(`ignore upload ${kind} error, ${outcome}`);
    const message = { err: error.result(), kbGuid: note.kbGuid, docGuid: note.docGuid, title };
    await send({ action: Action.User.SyncError, receiver: this.userGuid, message });
    if (!reason) throw error;
  }
}
