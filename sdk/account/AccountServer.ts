import { z } from "zod";
import { delay } from "../../base/index.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { endpoints } from "../core/endpoints.ts";
import { field } from "../core/field.ts";
import { Code, OrvSdkError } from "../core/OrvSdkError.ts";
import type { RequestConfig } from "../core/RequestConfig.ts";
import { validate } from "../core/validate.ts";
import { type AccountDeviceEntity, AccountEntity } from "./AccountEntity.ts";
import type { AuthParam } from "./AuthParam.ts";
import { CredentialVault } from "./CredentialVault.ts";

const DEFAULT_LANGUAGE = "zh-cn";
/** Of a firewall that drops what comes to a closed port. */
const HTTPS_PATIENCE_MS = 5000;

const signInAnswer = z.looseObject({
  orvAutoLoginParams: field.or(z.string(), ""),
  deviceId: field.or(z.string(), ""),
});
type SignInAnswer = z.output<typeof signInAnswer>;

/** What only a server of ours answers. */
const serverAddresses = z.looseObject({ www: z.string() });

/** The channel on which a verification code is sent. */
export type CaptchaType = "mobile" | "email";

export type DeviceRegistration = [
  serverUrl: string,
  captchaType: CaptchaType,
  captcha: string,
  deviceId: string,
  deviceName: string,
  deviceType: string,
  userGuid: string,
  password: string,
];

/** The calls that sign in and out. They run without an account, so each names its server. */
export class AccountServer extends BaseInjectClass {
  private readonly http = this.container.get("common.http");
  private readonly vault = this.container.get(CredentialVault);

  /**
   * The full address of a server that a user has named. Who leaves out the scheme gets HTTPS where the server answers so,
   * since a redirect from HTTP wouldn't let the sign-in pass. Nobody else gets to see the password: a hotel's login page
   * answers under any name.
   *
   * @throws OrvSdkError Network when none answers.
   */
  async findServer(named: string): Promise<string> {
    const address = named.trim().replace(/\/+$/, "");
    // The whole scheme is tested: "httpd.lan" taken as it is would send the password to the page's own origin.
    if (/^https?:\/\//i.test(address)) return address;
    const [secure, plain] = [`https://${address}`, `http://${address}`];
    if (await Promise.race([this.isServer(secure), delay(HTTPS_PATIENCE_MS)])) return secure;
    if (await this.isServer(plain)) return plain;
    throw OrvSdkError.error(Code.Network, `no server at ${address}`);
  }

  endpoint(serverUrl: string, lang = DEFAULT_LANGUAGE): Promise<unknown> {
    return this.call(serverUrl, { url: endpoints.as.endpoints, method: "GET", urlParams: { lang }, returnData: true });
  }

  async register({ userId, password, serverUrl, options }: AuthParam): Promise<AccountEntity> {
    const data = { userId, password, ...options };
    const answer = await this.signIn(serverUrl, { url: endpoints.as.register, method: "POST", data });
    return this.toAccount(answer, serverUrl, options.frontLang, await this.vault.protect(password));
  }

  async login({ userId, password, serverUrl, options }: AuthParam, deviceId: string): Promise<AccountEntity> {
    const answer = await this.signIn(
      serverUrl,
      AccountEntity.isAutoLoginPassword(password)
        ? { url: endpoints.as.autoLogin, method: "GET", headers: { [AccountEntity.OrvAutoLoginHeader]: password } }
        : {
            url: endpoints.as.login,
            method: "POST",
            data: { userId, password, autoLogin: true, deviceId, ...options },
            withCredentials: true,
          },
    );
    const credential = await this.vault.protect(answer.orvAutoLoginParams || password);
    return this.toAccount(answer, serverUrl, options.frontLang, credential);
  }

  async autoLoginWithCookie(serverUrl: string, frontLang = DEFAULT_LANGUAGE): Promise<AccountEntity> {
    const answer = await this.signIn(serverUrl, { url: endpoints.as.autoLogin, method: "GET", withCredentials: true });
    const { orvAutoLoginParams: param } = answer;
    const password = param ? await this.vault.protect(param) : AccountEntity.OrvAutoLoginPassword;
    return this.toAccount(answer, serverUrl, frontLang, password);
  }

  /**
   * @param owner The current account if the token is its own. An expired one may then be replaced, and so is a credential
   * that can't be read any more: the key ring that has its key may stay locked.
   */
  async tokenLogin(
    serverUrl: string,
    token: string,
    frontLang?: string,
    owner?: AccountEntity,
  ): Promise<AccountEntity> {
    const answer = await this.signIn(serverUrl, {
      url: endpoints.as.token,
      method: "POST",
      urlParams: { token },
      ignoreRenewToken: !owner,
    });
    const stored = owner?.password ?? "";
    // While no page is there to bring the key, it doesn't count as lost.
    const reveal = () => this.vault.reveal(stored).catch(() => stored);
    const isKeyLost = AccountEntity.canUsePasswordLogin(stored) && !(await reveal());
    const param = isKeyLost && answer.orvAutoLoginParams;
    const password = param ? await this.vault.protect(param) : AccountEntity.OrvTokenLoginPassword;
    return this.toAccount(answer, serverUrl, frontLang, password);
  }

  async temp2token(serverUrl: string, tempToken: string): Promise<string> {
    const config = { url: endpoints.as.temp2token, method: "GET", urlParams: { tempToken } } as const;
    return (await this.call<{ token: string }>(serverUrl, config)).token;
  }

  async logout({ serverUrl, token }: AccountEntity): Promise<void> {
    await this.call(serverUrl, {
      url: endpoints.as.logout,
      method: "GET",
      urlParams: { token },
      withCredentials: true,
    });
  }

  async registerDevice(...registration: DeviceRegistration): Promise<AccountDeviceEntity> {
    const [serverUrl, captchaType, captcha, deviceId, deviceName, deviceType, userGuid, password] = registration;
    const data = { captchaType, captcha, deviceId, deviceName, deviceType, userGuid };
    const answer = await this.signIn(serverUrl, { url: endpoints.as.device, method: "POST", data });
    const credential = answer.orvAutoLoginParams || password;
    const stored = credential && (await this.vault.protect(credential));
    return { account: await this.toAccount(answer, serverUrl, DEFAULT_LANGUAGE, stored), deviceId: answer.deviceId };
  }

  sendCaptcha(serverUrl: string, type: CaptchaType, userGuid: string): Promise<unknown> {
    return this.call(serverUrl, { url: endpoints.as.deviceCaptcha, method: "POST", data: { type, userGuid } });
  }

  verifyPassword(serverUrl: string, token: string, password: string): Promise<unknown> {
    return this.call(serverUrl, {
      url: endpoints.as.verifyPassword,
      method: "POST",
      urlParams: { token },
      data: { password },
      ignoreRenewToken: false,
    });
  }

  /** Renewal is off unless asked for: it runs these very calls under a lock, and would wait for itself. */
  private call<Result>(baseURL: string, config: RequestConfig): Promise<Result> {
    return this.http.request<Result>({ baseURL, noLog: true, ignoreRenewToken: true, ...config });
  }

  private isServer(url: string): Promise<boolean> {
    return this.endpoint(url).then(
      (answer) => serverAddresses.safeParse(answer).success,
      () => false,
    );
  }

  private async signIn(serverUrl: string, config: RequestConfig): Promise<SignInAnswer> {
    return validate("AccountEntity", signInAnswer, await this.call(serverUrl, config));
  }

  private async toAccount(
    answer: SignInAnswer,
    serverUrl: string,
    frontLang: string | undefined,
    password: string,
  ): Promise<AccountEntity> {
    const endpoint = await this.endpoint(serverUrl, frontLang);
    return AccountEntity.fromPlain({ ...answer, endpoint, password, serverUrl, current: 1, frontLang });
  }
}
