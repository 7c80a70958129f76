import { BaseInjectClass } from "./BaseInjectClass.ts";
import { Action } from "./EventMessageEntity.ts";
import { OrvSdkError, ServerCode } from "./OrvSdkError.ts";
import { RendererMessageClient } from "./RendererMessageClient.ts";

const LOG_CLASS = { class: "http" };
const REFUSALS: number[] = [ServerCode.TokenExpired, ServerCode.InvalidParams];

/** Signs in again silently. Requests that fail together with one token share one sign-in. */
export class TokenRenewal extends BaseInjectClass {
  private readonly logger = this.container.get("common.logger");
  private readonly lock = this.context.getGlobalContainer().get("common.locker").awaitLock;

  /**
   * @returns The token that replaces the expired one.
   * @throws OrvSdkError with `ServerCode.Password` when the user has to sign in by hand.
   */
  async renew(expiredToken: string): Promise<string> {
    this.logger.debug("reauth start", LOG_CLASS);
    await this.lock.acquireAsync();
    try {
      // A late write of another window can put an expired token back into the account; what replaced it is lost then.
      const isCurrent = expiredToken === this.account.token;
      const token = (isCurrent ? undefined : this.context.renewedTokens.get(expiredToken)) ?? (await this.signIn());
      this.context.renewedTokens.set(expiredToken, token);
      this.logger.debug("reauth success", LOG_CLASS);
      return token;
    } catch (err) {
      this.logger.error("reauth error", { ...LOG_CLASS, err });
      const failure =
        err instanceof OrvSdkError && REFUSALS.includes(err.code)
          ? OrvSdkError.error(ServerCode.Password, "invalid user or password from sdk", "", true)
          : err;
      if (OrvSdkError.isPasswordError(failure)) this.askForSignIn(expiredToken);
      throw failure;
    } finally {
      this.lock.release();
    }
  }

  /** It is the end of a full sync that brings the pages to the login page; the periodic one may be a minute away. */
  private askForSignIn(refusedToken: string): void {
    if (this.context.refusedToken === refusedToken) return;
    this.context.refusedToken = refusedToken;
    this.userContainer.get(RendererMessageClient).request(Action.Worker.StartSync);
  }

  private async signIn(): Promise<string> {
    this.logger.debug("reauth core", LOG_CLASS);
    const account = await this.context.getAccountService().reLogin(this.account.userGuid);
    return account.token;
  }
}
