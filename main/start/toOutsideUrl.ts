import { LOCAL_SERVER_HOST } from "../bridge/addresses.ts";
import type { MainContext } from "./MainContext.ts";

/** The address as Node or the system's browser can reach it: only our windows know the local server's host name. */
export function toOutsideUrl({ accountServerPort }: MainContext, address: string): string {
  const url = new URL(address);
  if (url.hostname === LOCAL_SERVER_HOST) url.host = `localhost:${accountServerPort}`;
  return url.href;
}
