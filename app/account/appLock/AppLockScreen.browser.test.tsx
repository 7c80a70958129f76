import { act } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { addMainProcessEventListener } from "../../store/eventBus.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { renderPage } from "../../testing/renderPage.tsx";
import { AppLockScreen } from "./AppLockScreen.tsx";

test("the lock check is asked for when mouse and keys have rested for the idle time, asleep or not", () => {
  const check = vi.fn();
  onTestFinished(addMainProcessEventListener("shouldCheckAppLock", check));
  vi.useFakeTimers();
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals());
  act(() => renderPage(<AppLockScreen />));
  const moveAndRest = (minutes: number) => {
    document.body.dispatchEvent(new PointerEvent("pointermove", { bubbles: true }));
    vi.advanceTimersByTime(minutes * 60_000);
  };

  moveAndRest(6);
  act(() => getAppStore().display.updateAppLockerInfo({ open: true, checkOperation: true, timer: 5, password: "x" }));
  moveAndRest(4);
  moveAndRest(4);
  expect(check).not.toHaveBeenCalled();
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "a", bubbles: true }));
  vi.advanceTimersByTime(4 * 60_000);
  expect(check).not.toHaveBeenCalled();
  vi.advanceTimersByTime(60_000);
  expect(check).toHaveBeenCalledTimes(1);

  // No timer runs while the machine sleeps.
  vi.setSystemTime(Date.now() + 8 * 3_600_000);
  moveAndRest(0);
  expect(check).toHaveBeenCalledTimes(2);
});
