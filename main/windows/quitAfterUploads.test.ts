import { expect, onTestFinished, test, vi } from "vitest";
import { Emitter } from "../../base/index.ts";
import { Translator } from "../menu/Translator.ts";
import type { WindowEvents } from "../shell/Shell.ts";
import { askBeforeQuit, quitAfterUploads } from "./quitAfterUploads.ts";

function startWith(evaluate: () => Promise<unknown>) {
  vi.useFakeTimers();
  const events = new Emitter<WindowEvents>();
  askBeforeQuit({ events, evaluate });
  onTestFinished(async () => {
    events.emit("closed");
    await vi.runAllTimersAsync();
    vi.useRealTimers();
  });
  const shell = { quit: vi.fn(), showNotification: vi.fn() };
  const quit = async () => {
    void quitAfterUploads({ shell, translator: new Translator() });
    await vi.advanceTimersByTimeAsync(60_000);
  };
  return { shell, quit };
}

test("Quit says that it waits for an upload, and follows it", async () => {
  let isUploading = true;
  const { shell, quit } = startWith(async () => isUploading);
  await quit();
  expect([shell.showNotification.mock.calls.length, shell.quit.mock.calls.length]).toEqual([1, 0]);
  isUploading = false;
  await vi.runAllTimersAsync();
  expect(shell.quit).toHaveBeenCalledOnce();
});

test("a second Quit does not wait", async () => {
  const { shell, quit } = startWith(async () => true);
  await quit();
  await quit();
  expect(shell.quit).toHaveBeenCalledOnce();
});

test.each([
  ["hangs", () => new Promise(() => {})],
  ["has crashed", () => Promise.reject(new Error("gone"))],
])("a page that %s does not hold it up", async (_name, evaluate) => {
  const { shell, quit } = startWith(evaluate);
  await quit();
  expect([shell.showNotification.mock.calls.length, shell.quit.mock.calls.length]).toEqual([0, 1]);
});
