import { Logger } from "../../../base/index.ts";

// Our other client programs open the secure-login page in a web engine of their own and put one of these in it.
declare global {
  interface Window {
    OrvChromeBrowser?: { Execute(command: string, text: string, a: null, b: null, c: null): void };
    Orvella?: { Execute: { SecureLoginSucceed(text: string): void } };
    OrvellaIOS?: unknown;
    webkit?: { messageHandlers?: { secureLoginSucceed?: { postMessage(message: { result: string }): void } } };
    /** For a host that puts its bridge in late. */
    initForWebEngine?: () => void;
  }
}

interface HostClient {
  isPc: boolean;
  isAndroid: boolean;
  isIos: boolean;
  utils: { secureLoginSucceed(text: string): void };
}

function postToIos(result: string): void {
  try {
    window.webkit?.messageHandlers?.secureLoginSucceed?.postMessage({ result });
  } catch (err) {
    Logger.error("Failed to post secureLoginSucceed message to ios", { err });
  }
}

/** Finds the program around the page. Without one, a success is reported nowhere. */
export function checkClient(): HostClient {
  const { OrvChromeBrowser: pc, Orvella: android } = window;
  const isPc = !!pc && /window/i.test(navigator.userAgent);
  const isAndroid = !isPc && !!android;
  const isIos = !isPc && !isAndroid && !!window.OrvellaIOS;
  const secureLoginSucceed = (text: string) => {
    if (isPc) pc.Execute("SecureLoginSucceed", text, null, null, null);
    else if (isAndroid) android.Execute.SecureLoginSucceed(text);
    else if (isIos) postToIos(text);
  };
  return { isPc, isAndroid, isIos, utils: { secureLoginSucceed } };
}

let client = checkClient();
if (!client.isPc && !client.isAndroid && !client.isIos) {
  window.initForWebEngine = () => {
    client = checkClient();
  };
}

export function hostClient(): HostClient {
  return client;
}
