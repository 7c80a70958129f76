import { AccountService } from "./account/AccountService.ts";
import { BizService } from "./biz/BizService.ts";
import type { ServiceRegistry } from "./core/Container.ts";
import { Database } from "./core/Database.ts";
import { Executor } from "./core/Executor.ts";
import { HttpClient } from "./core/HttpClient.ts";
import { LockerService } from "./core/LockerService.ts";
import { SdkLogger } from "./core/SdkLogger.ts";
import { KbMemberService } from "./kb/KbMemberService.ts";
import { KbService } from "./kb/KbService.ts";
import { KbVersionService } from "./kb/KbVersionService.ts";
import { MessageService } from "./message/MessageService.ts";
import { ServerService } from "./settings/ServerService.ts";
import { SettingsService } from "./settings/SettingsService.ts";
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
};
