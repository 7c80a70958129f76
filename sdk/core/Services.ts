import type { AccountService } from "../account/AccountService.ts";
import type { BizService } from "../biz/BizService.ts";
import type { KbMemberService } from "../kb/KbMemberService.ts";
import type { KbService } from "../kb/KbService.ts";
import type { KbVersionService } from "../kb/KbVersionService.ts";
import type { MessageService } from "../message/MessageService.ts";
import type { ServerService } from "../settings/ServerService.ts";
import type { SettingsService } from "../settings/SettingsService.ts";
import type { UserService } from "../user/UserService.ts";
import type { Database } from "./Database.ts";
import type { Executor } from "./Executor.ts";
import type { HttpClient } from "./HttpClient.ts";
import type { LockerService } from "./LockerService.ts";
import type { SdkLogger } from "./SdkLogger.ts";

/** Every service that is found by id. Services that need each other look each other up, so imports stay one way. */
export interface Services {
  "common.executor": Executor;
  "common.http": HttpClient;
  "common.locker": LockerService;
  "common.logger": SdkLogger;
  "common.repository": Database;
  "account.service": AccountService;
  "biz.service": BizService;
  "kb.service": KbService;
  "kb.member.service": KbMemberService;
  "kb.version.service": KbVersionService;
  "message.service": MessageService;
  "server.service": ServerService;
  "settings.service": SettingsService;
  "user.service": UserService;
}
