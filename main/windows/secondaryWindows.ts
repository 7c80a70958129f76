import { Logger } from "../../base/index.ts";
import type { MainContext } from "../start/MainContext.ts";
import { resolveHtmlPath } from "../start/paths.ts";
import { noteWindowQuery } from "../bridge/addresses.ts";
import type { LoginChannel } from "../bridge/loginRelay.ts";
import { assert } from "../ipc/assert.ts";
import { callPageFunction } from "../ipc/callPageFunction.ts";
import { handleApi } from "../ipc/handleApi.ts";
import type { ShellWindow, Size } from "../shell/Shell.ts";
import { isWebAddress, noteFrame, openPageWindow, startLoading } from "./openPageWindow.ts";
import { recallBounds } from "./windowBounds.ts";

interface OutsidePage {
  url: string;
  size: Size;
  channel: LoginChannel;
  callbackName: string | undefined;
}

/** Hands a child window's result on and closes the window. If that fails it stays open, so that nothing is lost. */
function onResult(window: ShellWindow, channel: string, failure: string, deliver: (result: unknown) => Promise<void>) {
  window.events.on("message", (name, [result]) => {
    if (name !== channel) return;
    deliver(result).then(
      () => window.close(),
      (err: unknown) => Logger.error(failure, { err }),
    );
  });
}

async function openNoteWindow(context: MainContext, query: string): Promise<void> {
  const bounds = await recallBounds(context, { width: 1440, height: 900 });
  const window = await openPageWindow(context, { bounds, frame: noteFrame(), bridge: { switches: [] } });
  startLoading(context, window, resolveHtmlPath(`index.html${query}`));
}

async function openOutsidePage(
  context: MainContext,
  opener: ShellWindow | undefined,
  page: OutsidePage,
): Promise<void> {
  assert(isWebAddress(page.url), "not a web address");
  const window = await openPageWindow(context, {
    bounds: { width: page.size.width, height: page.size.height },
    fixedSize: true,
    frame: "system",
    parent: opener,
    bridge: { loginOrigin: new URL(page.url).origin },
  });
  onResult(window, page.channel, `failed to deliver ${page.channel}`, async (result) => {
    if (page.callbackName) await callPageFunction(opener, page.callbackName, result);
  });
  startLoading(context, window, page.url);
}

async function editImage(
  context: MainContext,
  opener: ShellWindow,
  picture: object,
  callbackName: string,
): Promise<void> {
  const window = await openPageWindow(context, {
    bounds: { width: 1000, height: 800 },
    backgroundColor: "#121212",
    frame: "own",
    parent: opener,
    bridge: { switches: [] },
  });
  onResult(window, "saveImage", "save Image err", async (dataUrl) => {
    try {
      await callPageFunction(opener, callbackName, dataUrl);
    } catch (error) {
      await callPageFunction(window, "saveImageFailed");
      throw error;
    }
  });
  try {
    await window.load(resolveHtmlPath("image-editor.html"));
    await callPageFunction(window, "loadImage", picture);
  } catch (error) {
    context.log.error("failed to start the image editor: ", error);
    window.close();
    await callPageFunction(opener, callbackName, null);
  }
}

export function registerSecondaryWindowChannels(context: MainContext): void {
  handleApi(context, "openInNewWindow", (_sender, category: string, kbGuid: string, docGuid: string) =>
    openNoteWindow(context, noteWindowQuery(category, kbGuid, docGuid)),
  );
  handleApi(context, "gotoThirdpartyAuth", (sender, url: string, options?: { successCallback?: string }) => {
    const size = { width: 500, height: 600 };
    return openOutsidePage(context, sender, {
      url,
      size,
      channel: "login_success",
      callbackName: options?.successCallback,
    });
  });
  handleApi(
    context,
    "bindQQ",
    (sender, url: string, { size, resultCallback }: { size: Size; resultCallback?: string }) =>
      openOutsidePage(context, sender, { url, size, channel: "bind_qq_result", callbackName: resultCallback }),
  );
  handleApi(context, "editImage", (sender, dataURI: string, imageName: string, callbackName: string) => {
    assert(sender, "the page has no window");
    return editImage(context, sender, { dataURI, imageName }, callbackName);
  });
}
