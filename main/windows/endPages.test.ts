import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { delay, Emitter } from "../../base/index.ts";
import type { PageAnswer } from "../bridge/OrvApp.ts";
import { Translator } from "../menu/Translator.ts";
import type { WindowEvents } from "../shell/Shell.ts";
import { askBeforeClosing, endOtherPages, quitWhenSaved } from "./endPages.ts";

const shell = { quit: vi.fn(), showNotification: vi.fn(), isQuitting: () => false };

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
});

/** A window whose page answers so to the question whether it may end. A call to save gets the same answer. */
function open(answer: () => Promise<PageAnswer>, options: Parameters<typeof askBeforeClosing>[2] = {}) {
  const events = new Emitter<WindowEvents>();
  const log: string[] = [];
  const page = {
    events,
    evaluate: async (script: string) => {
      if (script.includes("pagehide")) return void log.push("left");
      if (script.includes(".end()")) log.push("saved");
      return answer();
    },
    focus: () => void log.push("focus"),
    destroy: () => {
      log.push("closed");
      events.emit("closed");
    },
  };
  askBeforeClosing(shell, page, options);
  onTestFinished(() => events.emit("closed"));
  const close = async () => {
    events.emit("closeRequested", () => log.push("held"));
    await vi.advanceTimersByTimeAsync(20_000);
  };
  return { page, log, close };
}

async function quit() {
  void quitWhenSaved({ shell, translator: new Translator() });
  await vi.advanceTimersByTimeAsync(60_000);
}

test.each<[string, () => Promise<PageAnswer>, string[]]>([
  ["agrees", async () => "yes", ["held", "saved", "left", "closed"]],
  ["uploads", async () => "busy", ["held"]],
  ["asks the person", async () => "asks", ["held", "focus"]],
  ["hangs", () => new Promise(() => {}), ["held", "saved", "left", "closed"]],
  ["has crashed", () => Promise.reject(new Error("gone")), ["held", "saved", "left", "closed"]],
])("the window of a page that %s, asked to close", async (_name, answer, expected) => {
  const { log, close } = open(answer);
  await close();
  expect(log).toEqual(expected);
});

test("a page that stands still for 3 s at a time leaves what a stuck disk doesn't take, and closes within 15 s", async () => {
  const { page, log, close } = open(() => new Promise(() => {}));
  const { evaluate } = page;
  // It gets to each call only after two of its standstills.
  page.evaluate = async (script) => (await delay(6000), evaluate(script));
  const start = Date.now();
  const closed = new Promise<number>((resolve) => page.events.on("closed", () => resolve(Date.now() - start)));
  await close();
  expect(log).toEqual(["held", "saved", "left", "closed"]);
  expect(await closed).toBeLessThan(14_000);
});

test("a note's window waits for the picture that is edited for it, and the main one only hides", async () => {
  const main = open(async () => "yes", { stays: () => true });
  const note = open(async () => "yes");
  const picture = open(async () => "asks", { parent: note.page });
  await note.close();
  await main.close();
  expect([note.log, picture.log, main.log]).toEqual([["held"], ["focus"], ["held"]]);

  // A sign-out that somebody has asked for is called off; the end of an account is not.
  expect(await endOtherPages(main.page, false)).toBe(false);
  expect(note.log).toEqual(["held"]);
  expect(await endOtherPages(main.page, true)).toBe(true);
  expect([note.log.at(-1), picture.log.at(-1), main.log]).toEqual(["closed", "closed", ["held"]]);
  const upload = open(async () => "busy");
  expect(await endOtherPages(main.page, false)).toBe(false);
  expect(upload.log).toEqual(["focus"]);
});

test("Quit says that it waits for an upload, and follows it; a second one does not wait", async () => {
  let answer: PageAnswer = "busy";
  open(async () => answer);
  await quit();
  expect([shell.showNotification.mock.calls.length, shell.quit.mock.calls.length]).toEqual([1, 0]);
  await quit();
  expect(shell.quit).toHaveBeenCalledOnce();
  answer = "yes";
  await vi.runAllTimersAsync();
  expect(shell.quit).toHaveBeenCalledTimes(2);
});

test("Quit is called off by an edited picture, and not held up by a page that hangs", async () => {
  let answer = Promise.resolve<PageAnswer>("asks");
  const { log } = open(() => answer);
  await quit();
  expect([log, shell.quit.mock.calls.length]).toEqual([["focus"], 0]);
  answer = new Promise(() => {});
  await quit();
  expect(shell.quit).toHaveBeenCalledOnce();
});
