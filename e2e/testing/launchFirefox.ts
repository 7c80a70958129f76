import { type Browser, firefox } from "playwright-core";
import { findFirefox } from "../../scripts/findFirefox.mjs";

interface Session {
  send(method: string, params: object): Promise<unknown>;
}
/** Playwright runs in this process, so its own side of a browser is at hand. */
interface OwnSide {
  _connection: { toImpl(browser: Browser): { _browserSession: Session } };
}

/** The installed Firefox, without Playwright's changes. */
export async function launchFirefox(): Promise<Browser> {
  const browser = await firefox.launch({ channel: "moz-firefox", executablePath: findFirefox() });
  const session = (browser as unknown as OwnSide)._connection.toImpl(browser)._browserSession;
  const send = session.send.bind(session);
  // Playwright sets the colours of each context, by a command that Debian's Firefox doesn't know yet.
  session.send = async (method, params) =>
    method === "emulation.setMediaFeaturesOverride" ? undefined : send(method, params);
  return browser;
}
