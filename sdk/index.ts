// The data layer: local databases, server calls, entities and services.
// Pages start at `rendererSdk`; the sync worker builds a `ContainerHelper` of its own and takes services by id.
export { AccountApi, type UnverifiedDevice } from "./account/AccountApi.ts";
export { type AccountDeviceEntity, AccountEntity } from "./account/AccountEntity.ts";
export type { CaptchaType } from "./account/AccountServer.ts";
export { type AuthOptions, AuthParam } from "./account/AuthParam.ts";
export { AttachmentApi } from "./attachment/AttachmentApi.ts";
export { AttachmentEntity } from "./attachment/AttachmentEntity.ts";
export type { AttachmentInfo } from "./attachment/AttachmentService.ts";
export { BizApi } from "./biz/BizApi.ts";
export { BizEntity } from "./biz/BizEntity.ts";
export { CertApi } from "./cert/CertApi.ts";
export { CertEntity } from "./cert/CertEntity.ts";
export { BaseInjectClass } from "./core/BaseInjectClass.ts";
export { ConcurrentExecutor } from "./core/ConcurrentExecutor.ts";
export { constants } from "./core/constants.ts";
export type { Container } from "./core/Container.ts";
export { ContainerHelper } from "./core/ContainerHelper.ts";
export { Action, EventMessageEntity, type MessageData } from "./core/EventMessageEntity.ts";
export type { QueuedTask } from "./core/Executor.ts";
export { getClientType } from "./core/getClientType.ts";
export { GuidTools } from "./core/GuidTools.ts";
export { OrvCrypto } from "./core/OrvCrypto.ts";
export { orvPinyin } from "./core/orvPinyin.ts";
export { Code, type ErrorResult, Extern, OrvSdkError, ServerCode, ServerExtern } from "./core/OrvSdkError.ts";
export { type Bytes, OrvTools } from "./core/OrvTools.ts";
export type { Platform } from "./core/Platform.ts";
export { FILE_REFUSED, type FileRefusal } from "./core/FileRefusal.ts";
export type { MessageListener, RendererMessageClient } from "./core/RendererMessageClient.ts";
export { BizUserRole, GroupUserRole, RoleState } from "./core/roles.ts";
export { SYNCING_KEY } from "./core/syncFlags.ts";
export { WorkerMessageClient } from "./core/WorkerMessageClient.ts";
export { isMessageOfType, PING_REQUEST, WORKER_PING, type WorkerPing } from "./core/workerPing.ts";
export { DataEntity } from "./data/DataEntity.ts";
export { DeletedApi } from "./deleted/DeletedApi.ts";
export { DeletedEntity } from "./deleted/DeletedEntity.ts";
export type { LocalStatus } from "./doc/changeState.ts";
export { DocApi } from "./doc/DocApi.ts";
export { type CollaborationStatus, DocEntity } from "./doc/DocEntity.ts";
export type { EditorToken, NoteComment } from "./doc/DocServer.ts";
export type { DocService, DocSource } from "./doc/DocService.ts";
export type { CreateDocParams, DocChanges, NoteResource, SaveHtmlOptions } from "./doc/DocWriter.ts";
export type { OfflineDocs } from "./doc/offlineRange.ts";
export type { AnnounceNote, OfflineProgress, SendNotice, SyncEditorDoc } from "./doc/syncCallbacks.ts";
export { FavoriteApi } from "./favorite/FavoriteApi.ts";
export { FavoriteEntity, type FavoriteTarget } from "./favorite/FavoriteEntity.ts";
export type { FavoriteType } from "./favorite/favoriteValue.ts";
export { FolderApi } from "./folder/FolderApi.ts";
export { FolderEntity } from "./folder/FolderEntity.ts";
export type { FolderChanges, FolderUpdate } from "./folder/FolderService.ts";
export { HistoryApi } from "./history/HistoryApi.ts";
export type { HistoryEntity, VersionData, VersionEntity } from "./history/HistoryEntity.ts";
export { KbApi } from "./kb/KbApi.ts";
export { KB_TYPE, KbEntity } from "./kb/KbEntity.ts";
export { KbMemberApi } from "./kb/KbMemberApi.ts";
export { KbMemberEntity } from "./kb/KbMemberEntity.ts";
export { type Cursor, KbVersionEntity, LIST_CHANGED } from "./kb/KbVersionEntity.ts";
export type { KbServices } from "./KbServices.ts";
export { MessageApi } from "./message/MessageApi.ts";
export { MessageEntity } from "./message/MessageEntity.ts";
export { MessageType } from "./message/MessageType.ts";
export { HtmlTools } from "./notePage/HtmlTools.ts";
export { NOTE_RESOURCE_POLICY, notePagePolicy } from "./notePage/notePagePolicy.ts";
export { DocParamEntity } from "./param/DocParamEntity.ts";
export { containerHelper, type RendererSdk, rendererSdk } from "./rendererSdk.ts";
export { sdkServiceRegistry } from "./sdkServiceRegistry.ts";
export { ServerEntity } from "./settings/ServerEntity.ts";
export { SettingsApi } from "./settings/SettingsApi.ts";
export { SettingsEntity } from "./settings/SettingsEntity.ts";
export { stopDownloadKey } from "./settings/SettingsService.ts";
export { MemberEntity, type MemberPermission } from "./share/MemberEntity.ts";
export type { ShareOptions } from "./share/OldShareServer.ts";
export { ShareApi } from "./share/ShareApi.ts";
export { ShareEntity } from "./share/ShareEntity.ts";
export { startSyncWorker } from "./startSyncWorker.ts";
export { TagApi } from "./tag/TagApi.ts";
export { TagEntity, type TagFields } from "./tag/TagEntity.ts";
export { TemplateApi } from "./template/TemplateApi.ts";
export {
  CUSTOMIZED_TEMPLATE_KEY,
  STARRED_TEMPLATE_KEY,
  type TemplateDraft,
  type TemplateEntity,
  type TemplatesMap,
} from "./template/TemplateEntity.ts";
export { UserTemplateEntity } from "./template/UserTemplateEntity.ts";
export { UserApi } from "./user/UserApi.ts";
export type { LoginDevice } from "./user/UserServer.ts";
export type { UserServices } from "./UserServices.ts";
