import { Bird, FileText, MessagesSquare, Radio } from "lucide-react";

/**
 * The services whose accounts can be linked. `aliasKeys` are the fields of the server's status that may hold the
 * linked account's name. A service without a frame shows its page in a window.
 */
export const OUTSIDE_SERVICES = [
  {
    snsType: "weixin",
    name: "WeChat",
    Icon: MessagesSquare,
    aliasKeys: ["openid_weixin_alias"],
    frame: { width: 320, height: 380 },
  },
  {
    snsType: "weibo",
    name: "WeiBo",
    Icon: Radio,
    aliasKeys: ["openid_weibo_alias", "openid_sina_alias"],
    frame: { width: 720, height: 350 },
  },
  { snsType: "qq", name: "QQ", Icon: Bird, aliasKeys: ["openid_qq_alias", "openid_qq_app_alias"], frame: undefined },
  { snsType: "wps", name: "WPS", Icon: FileText, aliasKeys: ["openid_wps_alias"], frame: { width: 380, height: 420 } },
] as const;

export type OutsideService = (typeof OUTSIDE_SERVICES)[number];

/** The linked account's name; nothing while the service is not linked. */
export function aliasOf({ aliasKeys }: OutsideService, snsStatus: Record<string, unknown>): string | undefined {
  return aliasKeys
    .map((key) => snsStatus[key])
    .find((alias): alias is string => typeof alias === "string" && alias !== "");
}
