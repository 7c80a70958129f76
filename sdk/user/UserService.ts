import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { endpoints } from "../core/endpoints.ts";
import { fillPath } from "../core/RequestConfig.ts";
import { UserServer } from "./UserServer.ts";

/** The signed-in user's own account. Nothing of it is stored here: there are addresses, and the server's calls. */
export class UserService extends BaseInjectClass {
  readonly userServer = this.container.get(UserServer);

  /** The own address changes with each new picture, so that no cache shows the old one. */
  getUserAvatar(userGuid: string): string {
    const { account } = this;
    const version = userGuid === account.userGuid ? account.avatarVersion : 0;
    return `${account.serverUrl}${fillPath({ url: endpoints.as.userAvatar, urlParams: { userGuid } })}?version=${version}`;
  }

  /** A short-lived token that opens the server's web pages signed in. */
  getTempToken(): Promise<string> {
    return this.userServer.token2temp();
  }

  /** The page that links an outside account. The values go in as they are: the caller encodes them. */
  getBindSnsUrl(type: string, postMessage: boolean, origin: string, extra: string): string {
    const { serverUrl, token } = this.account;
    const values: Record<string, string> = { token, type, postMessage: postMessage ? "1" : "0", origin, extra };
    return serverUrl + endpoints.as.bindSns.replaceAll(/:(\w+)/g, (_, name: string) => values[name] ?? "");
  }
}
