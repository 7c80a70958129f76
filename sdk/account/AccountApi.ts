import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import type { AccountDeviceEntity, AccountEntity } from "./AccountEntity.ts";
import type { CaptchaType, DeviceRegistration } from "./AccountServer.ts";
import type { SignInLink } from "./AccountService.ts";
import { type AuthOptions, AuthParam } from "./AuthParam.ts";
import { moveOldUserDatabase, type MoveProgress } from "./moveOldUserDatabase.ts";

/** What pages call to sign in and out. It needs no current account and outlives every sign-out. */
export class AccountApi extends BaseInjectClass {
  private readonly accounts = this.container.get("account.service");

  /** @param renew Whether to sign in again by token first, which needs the network. */
  async getCurrentAccount(
    renew = false,
    logLevel?: string,
    progress?: MoveProgress,
  ): Promise<AccountEntity | undefined> {
    const account = await this.accounts.getCurrentAccount(renew, logLevel);
    return account && this.withOldData(account, progress);
  }

  getAccounts(): Promise<AccountEntity[]> {
    return this.accounts.getAccounts();
  }

  getAccount(userGuid: string): Promise<AccountEntity | undefined> {
    return this.accounts.getAccount(userGuid);
  }

  /** The full address of a server that a user has named, perhaps without a scheme. */
  findServer(named: string): Promise<string> {
    return this.accounts.findServer(named);
  }

  async register(
    userId: string,
    password: string,
    serverUrl: string,
    options: AuthOptions = {},
  ): Promise<AccountEntity> {
    return this.withOldData(await this.accounts.register(new AuthParam(userId, password, serverUrl, options)));
  }

  /** @throws OrvSdkError with `ServerExtern.DeviceNoVerified`, whose `data` is an `UnverifiedDevice`. */
  async login(
    userId: string,
    password: string,
    serverUrl: string,
    options: AuthOptions = {},
    deviceId?: string,
  ): Promise<AccountEntity> {
    return this.withOldData(await this.accounts.login(new AuthParam(userId, password, serverUrl, options), deviceId));
  }

  /** @param patienceMs How long to wait for the server at most. */
  logout(account: AccountEntity, skipServer = false, patienceMs?: number): Promise<void> {
    return this.accounts.logout(account, skipServer, patienceMs);
  }

  async autoLoginWithCookie(serverUrl: string, frontLang?: string): Promise<AccountEntity> {
    return this.withOldData(await this.accounts.autoLoginWithCookie(serverUrl, frontLang));
  }

  /** The address of a captcha's picture. */
  captureUrl(serverUrl: string, captchaId: string, width: number, height: number): string {
    return `${serverUrl}/captcha/${captchaId}?width=${width}&height=${height}`;
  }

  tokenLogin(serverUrl: string, token: string, frontLang?: string): Promise<AccountEntity> {
    return this.accounts.tokenLogin(serverUrl, token, frontLang);
  }

  temp2token(serverUrl: string, tempToken: string): Promise<string> {
    return this.accounts.temp2token(serverUrl, tempToken);
  }

  /** Whose account a link opens, as the server says. Until it is let in with `enter`, nothing changes on this device. */
  openLink(serverUrl: string, link: SignInLink, frontLang?: string): Promise<AccountEntity> {
    return this.accounts.openLink(serverUrl, link, frontLang);
  }

  async enter(opened: AccountEntity): Promise<AccountEntity> {
    return this.withOldData(await this.accounts.enter(opened));
  }

  async tempTokenLogin(serverUrl: string, tempToken: string, frontLang?: string): Promise<AccountEntity> {
    return this.tokenLogin(serverUrl, await this.temp2token(serverUrl, tempToken), frontLang);
  }

  verifyPassword(serverUrl: string, token: string, password: string): Promise<unknown> {
    return this.accounts.verifyPassword(serverUrl, token, password);
  }

  /** Finishes a sign-in on a new device with the code that `sendCaptcha` had sent. */
  async registerDevice(...registration: DeviceRegistration): Promise<AccountDeviceEntity> {
    const registered = await this.accounts.registerDevice(...registration);
    await this.withOldData(registered.account);
    return registered;
  }

  sendCaptcha(serverUrl: string, type: CaptchaType, userGuid: string): Promise<unknown> {
    return this.accounts.sendCaptcha(serverUrl, type, userGuid);
  }

  private async withOldData(account: AccountEntity, progress?: MoveProgress): Promise<AccountEntity> {
    await moveOldUserDatabase(this.context, account, progress);
    return account;
  }
}

/** Where a code for a new device can be sent, with most characters masked. */
export interface UnverifiedDevice {
  userGuid: string;
  userFuzzyEmail?: string;
  userFuzzyMobile?: string;
}
