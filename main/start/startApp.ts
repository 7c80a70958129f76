import { randomUUID } from "node:crypto";
import { accessSync, constants, mkdirSync } from "node:fs";
import { Logger, toErrorMessage } from "../../base/index.ts";
import { LOCAL_SERVER_HOST, PAGE_HOST } from "../bridge/addresses.ts";
import { registerExportChannels } from "../exports/exportChannels.ts";
import { registerFileChannels } from "../files/fileChannels.ts";
import { registerCryptoChannels } from "../ipc/cryptoChannels.ts";
import { registerFetchChannel } from "../ipc/fetchChannel.ts";
import { handleApi } from "../ipc/handleApi.ts";
import { getLanguage, registerSettingsChannels } from "../ipc/settingsChannels.ts";
import { registerWindowChannels } from "../ipc/windowChannels.ts";
import { Translator } from "../menu/Translator.ts";
import { fetchByRenderer } from "../pages/fetchByRenderer.ts";
import { rewriteCrossOriginHeaders } from "../pages/rewriteCrossOriginHeaders.ts";
import { startLocalServer } from "../pages/startLocalServer.ts";
import { getProxyCredentials } from "../settings/proxySettings.ts";
import { Secrets } from "../settings/Secrets.ts";
import { SettingsStore } from "../settings/SettingsStore.ts";
import type { Shell } from "../shell/Shell.ts";
import { UpdateChecker } from "../update/UpdateChecker.ts";
import { MainWindow } from "../windows/MainWindow.ts";
import { registerSecondaryWindowChannels } from "../windows/secondaryWindows.ts";
import { recallSize } from "../windows/windowBounds.ts";
import { AccountServer } from "./AccountServer.ts";
import { FileLog } from "./FileLog.ts";
import type { MainContext } from "./MainContext.ts";

/** The main process, on whichever shell. The order of the steps matters: each needs the ones before it. */
export async function startApp(shell: Shell): Promise<void> {
  try {
    mkdirSync(shell.userDataDir, { recursive: true, mode: 0o700 });
    accessSync(shell.userDataDir, constants.W_OK);
  } catch (error) {
    console.error(`Orvella can't write to its folder ${shell.userDataDir}: ${toErrorMessage(error)}`);
    console.error("Please change who may write there, or name another folder in ORVELLA_USER_DATA.");
    process.exit(1);
  }
  const log = new FileLog(shell.userDataDir);
  const secrets = new Secrets(shell.userDataDir, shell.credentials, log);
  const settings = new SettingsStore(shell.userDataDir, secrets, log);
  const accountServer = new AccountServer(shell.userDataDir, log);
  const accountServerPort = await accountServer.takePort();
  const context: MainContext = { shell, log, settings, translator: new Translator(), accountServerPort };
  const mainWindow = new MainWindow(context, () => updates.start());
  const updates: UpdateChecker = new UpdateChecker(context, () => mainWindow.getMainWindow());

  registerSettingsChannels(context, mainWindow);
  registerWindowChannels(context);
  registerFetchChannel(context);
  registerCryptoChannels(shell, secrets);
  registerSecondaryWindowChannels(context);
  registerFileChannels(context);
  registerExportChannels(context);
  handleApi(context, "app.locked", (sender, locked: boolean) => {
    sender?.closeDevTools();
    mainWindow.setAppLocked(locked);
  });
  handleApi(context, "checkUpdate", () => updates.checkUpdate());
  handleApi(context, "quitAndInstall", () => updates.quitAndInstall());

  const pageCookie = `ours=${randomUUID()}`;
  const fetchNotePage = (address: string) => fetchByRenderer(mainWindow.getMainWindow(), address);
  const pagePort = await startLocalServer(context, { fetchNotePage, pageCookie });
  if (pagePort === -1) return;
  if (!(await shell.requestSingleInstanceLock())) return shell.exit();

  try {
    const serverStart = accountServer.start(accountServerPort);
    await shell.launch({
      hostPorts: { [PAGE_HOST]: pagePort, [LOCAL_SERVER_HOST]: accountServerPort },
      rewriteHeaders: rewriteCrossOriginHeaders,
      pageCookie,
      firstSize: recallSize(context),
      proxyCredentials: () => getProxyCredentials(settings),
    });
    context.translator.changeLanguage(getLanguage(context));
    await serverStart;
    await mainWindow.start(pagePort);
  } catch (err) {
    Logger.error("failed to start", { err });
    log.error("failed to start: ", err);
    process.exitCode = 1;
    shell.quit();
  }
}
