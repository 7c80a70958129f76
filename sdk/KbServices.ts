import type { AccountEntity } from "./account/AccountEntity.ts";
import { AttachmentApi } from "./attachment/AttachmentApi.ts";
import { CertApi } from "./cert/CertApi.ts";
import type { ContainerHelper } from "./core/ContainerHelper.ts";
import { Action } from "./core/EventMessageEntity.ts";
import { RendererMessageClient } from "./core/RendererMessageClient.ts";
import { DeletedApi } from "./deleted/DeletedApi.ts";
import { DocApi } from "./doc/DocApi.ts";
import { FolderApi } from "./folder/FolderApi.ts";
import { HistoryApi } from "./history/HistoryApi.ts";
import { KbApi } from "./kb/KbApi.ts";
import type { KbEntity } from "./kb/KbEntity.ts";
import { KbMemberApi } from "./kb/KbMemberApi.ts";
import { ShareApi } from "./share/ShareApi.ts";
import { TagApi } from "./tag/TagApi.ts";

/** All that a page does with one knowledge base. The API objects are the same in every bundle of it. */
export interface KbServices {
  /** The record that the bundle was asked for with; its owner may replace it by a newer one. */
  kb: KbEntity;
  readonly kbApi: KbApi;
  readonly kbMemberApi: KbMemberApi;
  readonly docApi: DocApi;
  readonly tagApi: TagApi;
  readonly folderApi: FolderApi;
  readonly deletedApi: DeletedApi;
  readonly attachmentApi: AttachmentApi;
  readonly certApi: CertApi;
  readonly shareApi: ShareApi;
  readonly historyApi: HistoryApi;
  /** Hears the notices about this knowledge base. */
  readonly messageClient: RendererMessageClient;
  /** Asks the worker to sync this knowledge base soon. */
  sync(): void;
}

export function getKbService(context: ContainerHelper, account: AccountEntity, kb: KbEntity): KbServices {
  const kbApi = context.getUserContainer(account).get(KbApi);
  const container = context.getKbContainer(account, kb);
  const messageClient = container.get(RendererMessageClient);
  return {
    kb,
    kbApi,
    kbMemberApi: container.get(KbMemberApi),
    docApi: container.get(DocApi),
    tagApi: container.get(TagApi),
    folderApi: container.get(FolderApi),
    deletedApi: container.get(DeletedApi),
    attachmentApi: container.get(AttachmentApi),
    certApi: container.get(CertApi),
    shareApi: container.get(ShareApi),
    historyApi: container.get(HistoryApi),
    messageClient,
    sync: () => messageClient.request(Action.Worker.StartSyncKb, { kbGuid: kb.kbGuid }),
  };
}
