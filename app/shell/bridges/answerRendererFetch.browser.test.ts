import { expect, onTestFinished, test, vi } from "vitest";
import { AppEventBus } from "../../store/eventBus.ts";
import { answerRendererFetch } from "./answerRendererFetch.ts";

test("a page that no worker controls answers with an error, and doesn't ask the page server that asked it", async () => {
  const sendToMain = vi.fn();
  const fetch = vi.fn();
  vi.stubGlobal("orvApp", { windowManager: { sendToMain } });
  vi.stubGlobal("fetch", fetch);
  onTestFinished(() => void vi.unstubAllGlobals());
  onTestFinished(answerRendererFetch());

  const address = "/ks/note/view/kb/note/index.html";
  AppEventBus.emit("rendererFetch", address, "reply");
  await expect.poll(() => sendToMain.mock.calls).toEqual([["reply", new Error(`failed to download ${address}`)]]);
  expect(fetch).not.toHaveBeenCalled();
});
