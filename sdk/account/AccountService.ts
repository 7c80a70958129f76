import { delay } from "../../base/index.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { Action } from "../core/EventMessageEntity.ts";
import { Extern, OrvSdkError, ServerCode } from "../core/OrvSdkError.ts";
import { RendererMessageClient } from "../core/RendererMessageClient.ts";
import { type AccountDeviceEntity, AccountEntity } from "./AccountEntity.ts";
import { AccountRepository } from "./AccountRepository.ts";
import { AccountServer, type CaptchaType, type DeviceRegistration } from "./AccountServer.ts";
import { AuthParam } from "./AuthParam.ts";
import { CredentialVault } from "./CredentialVault.ts";

const LONGEST_LOGOUT_MS = 3000;
const SIGNED_OUT: Partial<AccountEntity> = { current: 0, password: AccountEntity.OrvLogoutPassword, token: "" };

/** What a link to the application may sign in with: a temporary token, or else an id and what serves as its password. */
export interface SignInLink {
  tokenId: string;
  userId: string;
  accessToken: string;
}

/** Signs in and out, and keeps the accounts. Every sign-in stores its record and makes it current in this context. */
export class AccountService extends BaseInjectClass {
  private readonly accountRepository = this.container.get(AccountRepository);
  private readonly accountServer = this.container.get(AccountServer);
  private readonly vault = this.container.get(CredentialVault);

  createAccountEntity(plain: unknown): AccountEntity {
    return AccountEntity.fromPlain(plain);
  }

  findServer(named: string): Promise<string> {
    return this.accountServer.findServer(named);
  }

  async register(authParam: AuthParam): Promise<AccountEntity> {
    return this.store(await this.accountServer.register(authParam));
  }

  async login(authParam: AuthParam, deviceId = ""): Promise<AccountEntity> {
    return this.store(await this.accountServer.login(authParam, deviceId));
  }

  async autoLoginWithCookie(serverUrl: string, frontLang?: string): Promise<AccountEntity> {
    return this.store(await this.accountServer.autoLoginWithCookie(serverUrl, frontLang));
  }

  /**
   * Signs the user in again with the stored credential, or by cookie when there is none. It reads the row, not the
   * record in memory: another window may have signed out, or signed in with a new password.
   */
  async reLogin(userGuid: string): Promise<AccountEntity> {
    const { userId, password, serverUrl, frontLang } = await this.ensureSignedIn(userGuid);
    const credential = AccountEntity.canUsePasswordLogin(password) ? await this.vault.reveal(password) : undefined;
    const deviceId = this.context.getDeviceId() ?? "";
    const account = credential
      ? await this.accountServer.login(new AuthParam(userId, credential, serverUrl, { frontLang }), deviceId)
      : await this.accountServer.autoLoginWithCookie(serverUrl, frontLang);
    // The server was set up anew, and the user has registered there again.
    if (account.userGuid !== userGuid) throw OrvSdkError.error(ServerCode.Password, "another account", "", true);
    return this.store(account, { renewal: true });
  }

  /** Signs in by token, which also refreshes the profile. A stored credential is kept, unless its key is lost. */
  async tokenLogin(serverUrl: string, token: string, frontLang?: string): Promise<AccountEntity> {
    const current = this.context.getAccount();
    const owner = token === current?.token ? current : undefined;
    const account = await this.accountServer.tokenLogin(serverUrl, token, frontLang, owner);
    return this.store(account, { renewal: Boolean(owner) });
  }

  temp2token(serverUrl: string, tempToken: string): Promise<string> {
    return this.accountServer.temp2token(serverUrl, tempToken);
  }

  /** Signs in at the server alone: nothing changes on this device before `enter`. */
  async openLink(serverUrl: string, { tokenId, userId, accessToken }: SignInLink, frontLang?: string) {
    return tokenId
      ? this.accountServer.tokenLogin(serverUrl, await this.temp2token(serverUrl, tokenId), frontLang)
      : this.accountServer.login(new AuthParam(userId, accessToken, serverUrl, { frontLang }), "");
  }

  enter(account: AccountEntity): Promise<AccountEntity> {
    return this.store(account);
  }

  async registerDevice(...registration: DeviceRegistration): Promise<AccountDeviceEntity> {
    const registered = await this.accountServer.registerDevice(...registration);
    await this.store(registered.account);
    this.context.setDeviceId(registered.deviceId);
    return registered;
  }

  sendCaptcha(serverUrl: string, type: CaptchaType, userGuid: string): Promise<unknown> {
    return this.accountServer.sendCaptcha(serverUrl, type, userGuid);
  }

  verifyPassword(serverUrl: string, token: string, password: string): Promise<unknown> {
    return this.accountServer.verifyPassword(serverUrl, token, password);
  }

  /** Forgets token and credential and ends the account's services. Its row and its notes, also unsent ones, stay. */
  async logout(account: AccountEntity, localOnly = false, patienceMs = Infinity): Promise<void> {
    const { userGuid } = account;
    const stored = await this.accountRepository.get(userGuid);
    if (!localOnly) {
      // The stored token is the live one: the worker may have renewed it since the caller read its record.
      const ending = this.accountServer.logout(stored?.token ? stored : account).catch(() => {
        // Signing out must work without a network; the session then runs out on the server.
      });
      // It must not wait long for a server that is silent either.
      await Promise.race([ending, delay(Math.min(patienceMs, LONGEST_LOGOUT_MS))]);
    }
    if (!stored) throw OrvSdkError.notFound("no account");
    await this.accountRepository.update(userGuid, SIGNED_OUT);
    await this.endServices(stored);
  }

  /** @param refresh Whether to sign in again by token first. */
  async getCurrentAccount(refresh = false, logLevel?: string): Promise<AccountEntity | undefined> {
    let account = await this.accountRepository.current();
    if (refresh) {
      OrvSdkError.assert(account, "no account, refresh account");
      this.context.setAccount(account);
      account = await this.tokenLogin(account.serverUrl, account.token, account.frontLang);
    }
    if (!account) return undefined;
    if (logLevel && logLevel !== account.logLevel) {
      account.logLevel = logLevel;
      await this.accountRepository.update(account.userGuid, { logLevel });
    }
    this.context.setAccount(account);
    return account;
  }

  /** All that have ever signed in here. */
  getAccounts(): Promise<AccountEntity[]> {
    return this.accountRepository.all();
  }

  getAccount(userGuid: string): Promise<AccountEntity | undefined> {
    return this.accountRepository.get(userGuid);
  }

  async updateAccount(userGuid: string, changes: Partial<AccountEntity>): Promise<void> {
    await this.accountRepository.update(userGuid, changes);
    const account = await this.accountRepository.get(userGuid);
    OrvSdkError.assert(account, "no account, update account");
    if (account.current === 1) this.context.setAccount(account);
  }

  private async ensureSignedIn(userGuid: string): Promise<AccountEntity> {
    const stored = await this.accountRepository.get(userGuid);
    if (stored?.current === 1) return stored;
    throw OrvSdkError.container("no account", Extern.AccountNotMath);
  }

  private async endServices(account: AccountEntity): Promise<void> {
    this.context.setAccount(account);
    const messageClient = this.context.getUserContainer(account).get(RendererMessageClient);
    await messageClient.send2worker(Action.Worker.Logout, account.userGuid);
    this.context.clear();
  }

  /** @param renewal The user didn't ask for this sign-in, so it must not undo a sign-out that came in between. */
  private async store(account: AccountEntity, { renewal = false } = {}): Promise<AccountEntity> {
    const former = await this.accountRepository.transaction(async () => {
      const stored = await (renewal ? this.ensureSignedIn(account.userGuid) : this.getAccount(account.userGuid));
      // A token brings no credential.
      if (account.password === AccountEntity.OrvTokenLoginPassword && stored?.password)
        account.password = stored.password;
      const current = renewal ? stored : await this.accountRepository.current();
      await this.accountRepository.put(account);
      if (!current || current.userGuid === account.userGuid) return undefined;
      // With two current accounts, the worker and the next start could each take the other one.
      await this.accountRepository.update(current.userGuid, SIGNED_OUT);
      return current;
    });
    if (former) await this.endServices(former);
    this.context.setAccount(account);
    return account;
  }
}
