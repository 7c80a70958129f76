import { delay, type Emitter, Locker, Owner } from "../../../base/index.ts";
import type { Bounds, Size, WindowEvents, WindowState } from "../Shell.ts";
import type { DevToolsSession } from "./DevToolsPipe.ts";

type FrameState = "normal" | "minimized" | "maximized" | "fullscreen";

interface FrameBounds extends Size {
  left: number;
  top: number;
  windowState: FrameState;
}

/** The protocol has no event for a window that moves or changes its state. */
const POLL_MS = 500;
/** On a busy machine a Linux desktop has taken up to 140 ms for it. */
const FRONT_MS = 200;
/** At some scales a window opens with such a difference from what it was told. */
const ROUNDING_PX = 3;

/** Nobody has chosen that difference, and with it the window would grow with every start. */
function withoutRounding(actual: number, told = actual): number {
  return Math.abs(actual - told) <= ROUNDING_PX ? told : actual;
}

/** The place and state of one Chromium window. */
export class WindowFrame extends Owner {
  private state: FrameState = "normal";
  private stateBeforeMinimizing: FrameState = "normal";
  private stateBeforeFullScreen: FrameState = "normal";
  private lastPlace = "";
  private readonly turns = new Locker();

  constructor(
    private readonly browser: DevToolsSession,
    private readonly windowId: number,
    private readonly toldBounds: Bounds,
    private readonly events: Emitter<WindowEvents>,
  ) {
    super();
    const timer = setInterval(() => void this.refresh(), POLL_MS);
    this.own(() => clearInterval(timer));
  }

  getState(): WindowState {
    const { state } = this;
    return { minimized: state === "minimized", maximized: state === "maximized", fullScreen: state === "fullscreen" };
  }

  setState(wanted: FrameState): void {
    const before = this.state;
    if (wanted === before) return;
    this.takeState(wanted);
    void this.inTurn(async () => {
      // Out of these two, every change has to pass through the normal state. A maximized window that did so on its way into
      // the task bar would come back from there in its normal size.
      const isBound = before === "minimized" || before === "fullscreen";
      for (const windowState of new Set(isBound ? ["normal", wanted] : [wanted])) {
        await this.browser.call("Browser.setWindowBounds", { windowId: this.windowId, bounds: { windowState } });
      }
    });
  }

  restore(): void {
    if (this.state === "minimized") this.setState(this.stateBeforeMinimizing);
  }

  setFullScreen(on: boolean): void {
    if (on) this.setState("fullscreen");
    else if (this.state === "fullscreen") this.setState(this.stateBeforeFullScreen);
  }

  /**
   * To be awaited before the window is put away by its close button. Chromium brings it to the front then, to ask whether the
   * page may be left. A Linux desktop may do this late, and undo what came meanwhile or leave the window without life.
   */
  async settle(): Promise<void> {
    if (process.platform === "linux") await delay(FRONT_MS);
    // It may have been minimized at the last poll, and brought back since.
    await this.refresh();
  }

  /** Reads what the person or the window manager has done to the window. */
  refresh(): Promise<void> {
    // Noted before the turn comes: a state that is wanted in between is set only after it.
    const known = this.state;
    return this.inTurn(async () => {
      const { bounds } = await this.browser.call<{ bounds: FrameBounds }>("Browser.getWindowBounds", {
        windowId: this.windowId,
      });
      if (this.state !== known) return;
      this.takeState(bounds.windowState);
      const { x, y, width, height } = this.toldBounds;
      const place = {
        x: withoutRounding(bounds.left, x),
        y: withoutRounding(bounds.top, y),
        width: withoutRounding(bounds.width, width),
        height: withoutRounding(bounds.height, height),
      };
      if (bounds.windowState !== "normal" || JSON.stringify(place) === this.lastPlace) return;
      this.lastPlace = JSON.stringify(place);
      this.events.emit("boundsChanged", place);
    });
  }

  private takeState(state: FrameState): void {
    const before = this.state;
    this.state = state;
    if (state === before) return;
    if (state === "minimized") this.stateBeforeMinimizing = before;
    else if (state === "fullscreen" && before !== "minimized") this.stateBeforeFullScreen = before;
    if (before === "minimized") this.events.emit("restored");
    if (state === "maximized" || state === "normal") this.events.emit("maximizedChanged", state === "maximized");
  }

  private inTurn(task: () => Promise<void>): Promise<void> {
    return this.turns.run(task).catch(() => {
      // Either the window is gone, or the next poll shows the state that it really has.
    });
  }
}
