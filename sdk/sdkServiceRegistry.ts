import { AccountService } from "./account/AccountService.ts";
import { AttachmentService } from "./attachment/AttachmentService.ts";
import { BizService } from "./biz/BizService.ts";
import { CertService } from "./cert/CertService.ts";
import type { ServiceRegistry } from "./core/Container.ts";
import { Database } from "./core/Database.ts";
import { Executor } from "./core/Executor.ts";
import { HttpClient } from "./core/HttpClient.ts";
import { LockerService } from "./core/LockerService.ts";
import { SdkLogger } from "./core/SdkLogger.ts";
import { DataService } from "./data/DataService.ts";
import { DeletedService } from "./deleted/DeletedService.ts";
import { DocService } from "./doc/DocService.ts";
import { FavoriteService } from "./favorite/FavoriteService.ts";
import { FolderServer } from "./folder/FolderServer.ts";
import { FolderService } from "./folder/FolderService.ts";
import { HistoryService } from "./history/HistoryService.ts";
import { KbMemberService } from "./kb/KbMemberService.ts";
import { KbService } from "./kb/KbService.ts";
import { KbVersionService } from "./kb/KbVersionService.ts";
import { MessageService } from "./message/MessageService.ts";
import { DocParamService } from "./param/DocParamService.ts";
import { ServerService } from "./settings/ServerService.ts";
import { SettingsService } from "./settings/SettingsService.ts";
import { OldShareServer } from "./share/OldShareServer.ts";
import { ShareServer } from "./share/ShareServer.ts";
import { TagService } from "./tag/TagService.ts";
import { TemplateService } from "./template/TemplateService.ts";
import { UserTemplateService } from "./template/UserTemplateService.ts";
import { UserService } from "./user/UserService.ts";

/** The class behind each service id. */
export const sdkServiceRegistry: ServiceRegistry = {
  "common.executor": Executor,
  "common.http": HttpClient,
  "common.locker": LockerService,
  "common.logger": SdkLogger,
  "common.repository": Database,
  "account.service": AccountService,
  "biz.service": BizService,
  "kb.service": KbService,
  "kb.member.service": KbMemberService,
  "kb.version.service": KbVersionService,
  "message.service": MessageService,
  "server.service": ServerService,
  "settings.service": SettingsService,
  "user.service": UserService,
  "attachment.service": AttachmentService,
  "cert.service": CertService,
  "data.service": DataService,
  "deleted.service": DeletedService,
  "doc.service": DocService,
  "doc.param.service": DocParamService,
  "favorite.service": FavoriteService,
  "folder.server": FolderServer,
  "folder.service": FolderService,
  "history.service": HistoryService,
  "old.share.server": OldShareServer,
  "share.server": ShareServer,
  "tag.service": TagService,
  "template.service": TemplateService,
  "user.template.service": UserTemplateService,
};
