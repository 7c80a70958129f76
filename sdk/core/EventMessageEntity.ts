import { z } from "zod";
import { entity } from "./BaseEntity.ts";
import { field } from "./field.ts";
import type { ErrorResult } from "./OrvSdkError.ts";

export const Action = {
  /** Notices to the user's message client. */
  User: {
    SyncStart: "syncStart",
    SyncAsProgress: "syncProgress",
    SyncAsEnd: "syncAsEnd",
    SyncKbStart: "syncKbStart",
    SyncKbProgress: "syncKbProgress",
    SyncKbEnd: "syncKbEnd",
    SyncEnd: "syncEnd",
    /** One note or attachment was skipped; the sync goes on. */
    SyncError: "syncError",
    SyncOneKbStart: "syncOneKbStart",
    SyncOneKbProgress: "syncOneKbProgress",
    SyncOneKbEnd: "syncOneKbEnd",
    RefreshBizList: "refreshBizList",
    RefreshKbList: "refreshKbList",
    RefreshMessageList: "refreshMessageList",
    RefreshFavoriteList: "refreshFavoriteList",
    UpdateAccount: "updateAccount",
    UpdateKb: "updateKb",
    OfflineStart: "offlineStart",
    OfflineUpdate: "offlineUpdate",
    OfflineEnd: "offlineEnd",
  },
  /** Notices to a knowledge base's message client. */
  Kb: {
    RefreshFolderList: "refreshFolderList",
    RefreshTagList: "refreshTagList",
    RefreshDocList: "refreshDocList",
    RefreshAttachmentList: "refreshAttachmentList",
    RefreshParamList: "refreshParamList",
    UpdateDoc: "updateDoc",
    RefreshDocListData: "refreshDocListData",
  },
  /** Requests of a page to the worker. */
  Worker: {
    StartSync: "startSync",
    StartSyncKb: "startSyncKb",
    Logout: "logout",
    DeleteDoc: "deleteDoc",
  },
} as const;

/** The payload of a message; which fields are there depends on its action. */
export interface MessageData {
  kbGuid?: string | undefined;
  kbName?: string | undefined;
  docGuid?: string | undefined;
  /** Of the note or attachment that was skipped. */
  title?: string | undefined;
  /** In ms. */
  delay?: number | undefined;
  /** In percent. */
  progress?: number | undefined;
  err?: ErrorResult | undefined;
  downloadedCount?: number | undefined;
  shouldDownloadCount?: number | undefined;
}

const fromAccount = z.object({ account: z.object({ userGuid: z.string().min(1) }) });

/** A message between a page and the sync worker, or within one page. */
export class EventMessageEntity extends entity("EventMessageEntity", {
  sender: z.string(),
  /** The guid of the user or knowledge base whose listeners are meant. */
  receiver: z.string(),
  action: z.string(),
  /** Only who it is: tokens and credentials never travel. */
  account: z.object({ userGuid: z.string(), userId: z.string() }),
  data: field.or(z.custom<MessageData>(), () => ({})),
}) {
  static readonly Action = Action;

  /** Reads what was posted. Messages of the other protocols between page and worker give nothing. */
  static read(posted: unknown): EventMessageEntity | undefined {
    return fromAccount.safeParse(posted).success ? EventMessageEntity.fromPlain(posted) : undefined;
  }

  override toString(): string {
    return `action: ${this.action}, sender: ${this.sender}, receiver: ${this.receiver}`;
  }
}
