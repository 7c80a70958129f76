import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { Code, OrvSdkError, ServerCode, ServerExtern } from "../core/OrvSdkError.ts";
import type { NoteKey } from "../data/DataEntity.ts";
import type { SendNotice } from "./syncCallbacks.ts";

interface RefusedUpload {
  kind: "document" | "att" | "cover";
  note: NoteKey;
  guid: string;
  title: string;
  /** Given when the caller already knows that the failure concerns only this object. */
  reason?: string;
}

function reasonOf(error: OrvSdkError, kind: RefusedUpload["kind"]): string | undefined {
  if (!error.server) return error.code === Code.NotFound ? "not found" : undefined;
  if (error.code === ServerCode.Permission) return "permission denied";
  if (error.code === ServerCode.NotExistError) return "not on the server";
  if (error.code !== Code.LimitError && error.extern !== ServerExtern.UploadFileExceedLimit) return undefined;
  return kind === "document" ? "html content is too large" : "file is too large";
}

/** Keeps one object that can't be sent from failing the sync of all others. It is tried again at the next sync. */
export class RefusedUploads extends BaseInjectClass {
  /** Logs the failure and tells the pages, or throws it when it is not the object's own fault. */
  async skip(error: unknown, upload: RefusedUpload, send: SendNotice): Promise<void> {
    if (!(error instanceof OrvSdkError)) throw error;
    const { kind, note, guid, title, reason = reasonOf(error, kind) } = upload;
    if (!reason) throw error;
    this.container.get("common.logger").error(`ignore upload ${kind} error, ${reason}, guid: ${guid}, title: ${title}`);
    const message = { err: error.result(), kbGuid: note.kbGuid, docGuid: note.docGuid, title };
    await send({ action: Action.User.SyncError, receiver: this.userGuid, message });
  }
}
