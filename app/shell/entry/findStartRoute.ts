import { logDb, Logger } from "../../../base/index.ts";
import { type AccountEntity, rendererSdk } from "../../../sdk/index.ts";
import { formatText } from "../../texts/intl.ts";
import { curLangToI18n } from "../../texts/language.ts";
import { KEY_SIGNED_IN, LocalStore } from "../../store/localStore.ts";
import { logFailure } from "../../uikit/notices/logFailure.ts";
import { toast } from "../../uikit/notices/toast.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { getUrlWithoutParams } from "./getUrlWithoutParams.ts";
import type { Route } from "../../store/route.ts";
import { getDefaultAsServerUrl } from "../../store/serverAddresses.ts";

const LOG_KEPT_DAYS = 30;

/** Whether a link may sign out the user `current` and sign in `other`: anybody can send somebody such a link. */
export type AskToSwitch = (current: string, other: string) => Promise<boolean>;

/** Before the request goes out: a secret must not stay in the browser's history, whatever the answer. */
function dropSecretsFromAddress(): void {
  history.replaceState(null, "", getUrlWithoutParams(["tokenId", "userId", "accessToken"]));
}

/** The stored account; in a browser the address may sign in another one. */
async function findAccount(
  query: URLSearchParams,
  onMigration: (percent: number) => void,
  askToSwitch: AskToSwitch,
): Promise<AccountEntity | undefined> {
  const { accountApi } = rendererSdk;
  const stored = await accountApi.getCurrentAccount(false, "info", onMigration);
  const valueOf = (name: string) => query.get(name) ?? "";
  const link = { tokenId: valueOf("tokenId"), userId: valueOf("userId"), accessToken: valueOf("accessToken") };
  if (window.orvApp.isDesktopApp || !(link.tokenId || (link.userId && link.accessToken))) return stored;

  dropSecretsFromAddress();
  let linked: AccountEntity;
  try {
    linked = await accountApi.openLink(getDefaultAsServerUrl(), link, curLangToI18n());
  } catch (err) {
    Logger.error(link.tokenId ? "initUser-tokenLogin" : "initUser-login", { err });
    if (stored) void toast.error(formatText("login.switch.failed", { current: stored.userId }));
    return stored;
  }
  if (stored && stored.userGuid !== linked.userGuid && !(await askToSwitch(stored.userId, linked.userId))) {
    // By now the server's cookie is the other account's.
    logFailure(accountApi.getCurrentAccount(true), "Failed to sign in again after a refused link");
    return stored;
  }
  const account = await accountApi.enter(linked);
  LocalStore.set(KEY_SIGNED_IN, { userGuid: account.userGuid, time: Date.now() });
  return account;
}

/** Binds the account, if there is one, and says which screen the window begins with. Never fails. */
export async function findStartRoute(onMigration: (percent: number) => void, askToSwitch: AskToSwitch): Promise<Route> {
  logFailure(logDb.delete(LOG_KEPT_DAYS), "Failed to trim the run log");
  const query = new URLSearchParams(location.search);
  const page = query.get("page");
  if (page === "login" || page === "secureLogin") return `/${page}`;
  getAppStore().setIsPage(page === "note");
  try {
    const account = await findAccount(query, onMigration, askToSwitch);
    if (!account) return "/login";
    await getAppStore().setCurrentUser(rendererSdk.getUserService(account));
    // An unseen window, in which binding the user finishes what a closed one has left undone.
    if (page === "cleanUp") return "/";
    return page === "view" || page === "note" ? `/${page}` : "/app";
  } catch (err) {
    Logger.error("initUser", { err });
    // Else it would look as if somebody had signed out.
    void toast.error(formatText("error.noLocalData"));
    return "/login";
  }
}
