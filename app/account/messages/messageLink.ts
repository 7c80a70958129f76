import type { AccountEntity } from "../../../sdk/index.ts";

type Account = Pick<AccountEntity, "serverUrl" | "endpoint">;

/**
 * The address that a message's link stands for. The temporary token signs its holder in, so only the user's own server
 * and its web site get one.
 * @throws Error for a link that is no web address.
 */
export async function messageLink(link: string, account: Account, getToken: () => Promise<string>): Promise<string> {
  const { serverUrl, endpoint } = account;
  const address = (link.startsWith("/") ? serverUrl + link : link).replace("{token}", "");
  const { protocol, origin } = new URL(address);
  if (protocol !== "http:" && protocol !== "https:") throw new Error(`not a web address: ${protocol}`);

  const isOwn = [serverUrl, endpoint.www].some((own) => typeof own === "string" && URL.parse(own)?.origin === origin);
  if (!isOwn) return address.replaceAll("{tokenId}", "");
  const token = await getToken();
  if (address.includes("{tokenId}")) return address.replaceAll("{tokenId}", token);
  return `${address}${address.includes("?") ? "&" : "?"}tokenId=${token}`;
}
