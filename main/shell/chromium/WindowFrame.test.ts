import { expect, onTestFinished, test } from "vitest";
import { Emitter } from "../../../base/index.ts";
import type { Bounds, WindowEvents } from "../Shell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";
import { WindowFrame } from "./WindowFrame.ts";

test("a window that is a pixel larger than it was told does not grow by being minimized", async () => {
  const told = { x: 17, y: 22, width: 548, height: 300 };
  const opened = { windowState: "normal", left: 16, top: 21, width: 549, height: 302 };
  let bounds = opened;
  const browser = { call: async () => ({ bounds }) } as unknown as DevToolsSession;
  const events = new Emitter<WindowEvents>();
  const remembered: Bounds[] = [];
  events.on("boundsChanged", (place) => remembered.push(place));
  const frame = new WindowFrame(browser, 1, told, events);
  onTestFinished(() => frame.dispose());

  // So Chromium tells it on Linux: on its way back, the window seems to be elsewhere.
  for (const change of [{}, { windowState: "minimized" }, { left: 109, top: 265 }, {}]) {
    bounds = { ...opened, ...change };
    await frame.refresh();
  }
  expect(remembered.at(-1)).toEqual(told);

  bounds = { ...opened, width: 700 };
  await frame.refresh();
  expect(remembered.at(-1)).toEqual({ ...told, width: 700 });
});
