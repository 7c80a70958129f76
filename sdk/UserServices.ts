import type { AccountEntity } from "./account/AccountEntity.ts";
import { BizApi } from "./biz/BizApi.ts";
import { BaseInjectClass } from "./core/BaseInjectClass.ts";
import type { Container } from "./core/Container.ts";
import type { ContainerHelper } from "./core/ContainerHelper.ts";
import { Action, type EventMessageEntity } from "./core/EventMessageEntity.ts";
import { OrvSdkError } from "./core/OrvSdkError.ts";
import { RendererMessageClient } from "./core/RendererMessageClient.ts";
import { FavoriteApi } from "./favorite/FavoriteApi.ts";
import { KbApi } from "./kb/KbApi.ts";
import type { KbEntity } from "./kb/KbEntity.ts";
import { UnsentChanges } from "./kb/UnsentChanges.ts";
import { getKbService, type KbServices } from "./KbServices.ts";
import { MessageApi } from "./message/MessageApi.ts";
import { SettingsApi } from "./settings/SettingsApi.ts";
import { TemplateApi } from "./template/TemplateApi.ts";
import { UserApi } from "./user/UserApi.ts";

/** All that a page does for a signed-in user. It fails with "AccountNotMatch" once that user has signed out. */
export interface UserServices {
  /** The record that the bundle was asked for with; its owner may replace it by a newer one. */
  account: AccountEntity;
  readonly userApi: UserApi;
  readonly bizApi: BizApi;
  readonly kbApi: KbApi;
  readonly settingsApi: SettingsApi;
  readonly messageApi: MessageApi;
  readonly favoriteApi: FavoriteApi;
  readonly templateApi: TemplateApi;
  /** Hears the notices to this user. */
  readonly messageClient: RendererMessageClient;
  /** Asks the worker for a full sync now. */
  sync(): void;
  /** Has the worker send what was changed here, in every knowledge base, and waits for it so long at most. */
  sendUnsent(patienceMs: number): Promise<void>;
  getKbService(kb: KbEntity): KbServices;
  getPersonalKbService(): Promise<KbServices>;
}

export function getUserService(context: ContainerHelper, account: AccountEntity): UserServices {
  const container = context.getUserContainer(account);
  const records = container.get(RecordFollower);
  const messageClient = container.get(RendererMessageClient);
  const kbApi = container.get(KbApi);
  return {
    account,
    userApi: container.get(UserApi),
    bizApi: container.get(BizApi),
    kbApi,
    settingsApi: container.get(SettingsApi),
    messageApi: container.get(MessageApi),
    favoriteApi: container.get(FavoriteApi),
    templateApi: container.get(TemplateApi),
    messageClient,
    sync: () => messageClient.request(Action.Worker.StartSync),
    sendUnsent: (patienceMs) => container.get(UnsentChanges).send(patienceMs),
    getKbService: (kb) => getKbService(context, records.currentAccount(), kb),
    async getPersonalKbService() {
      const kb = await kbApi.getPersonalKb();
      OrvSdkError.assert(kb, "no personal kb");
      return getKbService(context, records.currentAccount(), kb);
    },
  };
}

/** Keeps the account and the knowledge bases that this page's services go by in step with what the worker stores. */
class RecordFollower extends BaseInjectClass {
  constructor(container: Container) {
    super(container);
    const messageClient = container.get(RendererMessageClient);
    messageClient.on(Action.User.UpdateAccount, () => this.readAccount());
    messageClient.on(Action.User.UpdateKb, (message) => this.readKb(message));
  }

  currentAccount(): AccountEntity {
    return this.account;
  }

  private async readAccount(): Promise<void> {
    const account = await this.context.getAccountService().getAccount(this.userGuid);
    // The user may have signed out during the read.
    if (account?.current === 1 && this.context.getAccount()?.userGuid === this.userGuid)
      this.context.setAccount(account);
  }

  private async readKb({ data }: EventMessageEntity): Promise<void> {
    OrvSdkError.assert(data.kbGuid, "update kb message should have kbGuid");
    await this.container.get("kb.service").getKb(data.kbGuid);
  }
}
