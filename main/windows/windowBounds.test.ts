import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { Emitter } from "../../base/index.ts";
import type { ShellWindow, WindowEvents } from "../shell/Shell.ts";
import type { MainContext } from "../start/MainContext.ts";
import { chooseBounds, keepBounds, recallBounds, wasMaximized } from "./windowBounds.ts";

test.each([
  [{}, [1280, 720], { width: 1024, height: 800 }],
  [{}, [2560, 1400], { width: 1706, height: 1050 }],
  [{ x: 5, y: 0, width: 250, height: 200 }, [2560, 1400], { x: 5, y: 0, width: 300, height: 300 }],
  [{ x: null, width: "wide" }, [1280, 720], { width: 1024, height: 800 }],
] as const)("remembered %j on a screen of %j", (remembered, [width, height], expected) => {
  expect(chooseBounds(remembered, { width, height }, { width: 1024, height: 800 })).toEqual(expected);
});

test("a window that is left maximized comes back so, and is restored to its former place", async () => {
  const userDataDir = await mkdtemp(join(tmpdir(), "orvella-bounds-"));
  onTestFinished(() => rm(userDataDir, { recursive: true }));
  const getWorkArea = async () => ({ width: 1280, height: 720 });
  const context = { shell: { userDataDir, getWorkArea } } as unknown as MainContext;
  const place = { x: 5, y: 6, width: 700, height: 600 };
  for (const maximized of [true, false]) {
    const events = new Emitter<WindowEvents>();
    keepBounds(context, { events } as unknown as ShellWindow);
    if (maximized) events.emit("boundsChanged", place);
    events.emit("maximizedChanged", maximized);
    events.emit("closed");
    expect(wasMaximized(context)).toBe(maximized);
    expect(await recallBounds(context, { width: 300, height: 300 })).toEqual(place);
  }
});
