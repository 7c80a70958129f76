import { isAndroid } from "../../../base/index.ts";

const agent = typeof navigator === "undefined" ? "" : navigator.userAgent;

/** What the user agent says about the device. */
export const clientType = {
  isAndroid: agent !== "" && isAndroid(),
  isFirefox: /Firefox/.test(agent),
  isIOS: /\(i[^;]+;( U;)? CPU.+Mac OS X/i.test(agent),
  isIPad: /iPad/i.test(agent),
  isIPhone: /iPhone/i.test(agent),
  isLinux: /Linux/i.test(agent),
  isMac: /Macintosh/i.test(agent),
  isMobile: /AppleWebKit.*Mobile.*/i.test(agent),
  isWeChat: /MicroMessenger/i.test(agent),
  isWindows: /Window/i.test(agent),
  isIe: /msie|trident/i.test(agent),
};
