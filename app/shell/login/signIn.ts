import { base64ToBytes } from "../../../base/index.ts";
import { type AccountEntity, rendererSdk } from "../../../sdk/index.ts";
import { curLangToI18n } from "../../texts/language.ts";
import { KEY_ORV_DEVICE_ID, KEY_SIGNED_IN, LocalStore } from "../../store/localStore.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { pushRoute } from "../../store/route.ts";
import { getDefaultAsServerUrl } from "../../store/serverAddresses.ts";

/** What the sign-in page of an outside account answers. The token is the password, in Base64. */
export interface OutsideAccount {
  userId: string;
  accessToken: string;
}

const authOptions = () => ({ frontLang: curLangToI18n() });

/** Hands the account to the store and leaves for the main layout. */
export async function completeSignIn(account: AccountEntity): Promise<void> {
  LocalStore.set(KEY_SIGNED_IN, { userGuid: account.userGuid, time: Date.now() });
  await getAppStore().setCurrentUser(rendererSdk.getUserService(account));
  if (!window.orvApp.isDesktopApp)
    LocalStore.set("lastLogin", { userId: account.userId, userName: account.displayName });
  pushRoute("/app");
}

export async function logIn(userId: string, password: string, serverUrl: string): Promise<void> {
  const deviceId = LocalStore.get(KEY_ORV_DEVICE_ID) ?? undefined;
  await completeSignIn(await rendererSdk.accountApi.login(userId, password, serverUrl, authOptions(), deviceId));
}

export async function signUp(userId: string, password: string): Promise<void> {
  await completeSignIn(await rendererSdk.accountApi.register(userId, password, getDefaultAsServerUrl(), authOptions()));
}

export async function logInOutsideAccount({ userId, accessToken }: OutsideAccount): Promise<void> {
  const password = new TextDecoder().decode(base64ToBytes(accessToken));
  await completeSignIn(
    await rendererSdk.accountApi.login(userId, password, getDefaultAsServerUrl(), authOptions(), ""),
  );
}
