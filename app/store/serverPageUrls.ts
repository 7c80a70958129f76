import { getClientType, OrvSdkError, type UserServices } from "../../sdk/index.ts";
import { getAppStore } from "./useAppStore.ts";

// Addresses of the account server's own pages, which the application shows in frames and tabs. `params` go into the
// query; `extra` is for the page itself and travels packed in the one parameter "a".

type Values = Record<string, string | number>;

function pairList(values: Values): string {
  return Object.entries(values)
    .map(([key, value]) => `${key}=${encodeURIComponent(value)}`)
    .join("&");
}

function joinQuery(...pieces: (string | undefined)[]): string {
  return pieces.filter(Boolean).join("&");
}

function packed(extra: Values | undefined): string | undefined {
  return extra && pairList({ a: pairList(extra) });
}

function commandUrl(user: UserServices, command: string, tokenId?: string, params?: Values, extra?: Values): string {
  return joinQuery(
    `${user.account.serverUrl}/api/?c=${command}`,
    `p=orv&clientVersion=${window.orvApp.version}&clientType=${getClientType()}`,
    tokenId && `tokenId=${tokenId}`,
    params && pairList(params),
    packed(extra),
  );
}

function templateUrl(user: UserServices, name: string, tokenId?: string, params?: Values, extra?: Values): string {
  const template = user.account.endpoint?.[name];
  OrvSdkError.assert(typeof template === "string", `no endpoint ${name}`);
  const values = new Map(Object.entries({ ...params, token: "", client_type: getClientType() }));
  const filled = template.replace(/\{(\w+)\}/g, (placeholder, key: string) => {
    const value = values.get(key);
    return value === undefined ? placeholder : encodeURIComponent(value);
  });
  return joinQuery(filled, pairList({ origin: location.origin }), tokenId && pairList({ tokenId }), packed(extra));
}

export function buildUrlWithoutToken(command: string, params?: Values, extra?: Values): string {
  return commandUrl(getAppStore().requireUser(), command, undefined, params, extra);
}

/** With a fresh temporary token, which signs the page in as the user. */
export async function buildUrlWithToken(command: string, params?: Values, extra?: Values): Promise<string> {
  const user = getAppStore().requireUser();
  return commandUrl(user, command, await user.userApi.getTempToken(), params, extra);
}

/** From the address template of that name, which the server sent at sign-in. */
export async function buildUrlFromEndpointsWithoutToken(
  name: string,
  params?: Values,
  extra?: Values,
): Promise<string> {
  return templateUrl(getAppStore().requireUser(), name, undefined, params, extra);
}

export async function buildUrlFromEndpointsWithToken(name: string, params?: Values, extra?: Values): Promise<string> {
  const user = getAppStore().requireUser();
  return templateUrl(user, name, await user.userApi.getTempToken(), params, extra);
}
