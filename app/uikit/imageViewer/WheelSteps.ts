/** A notch of a mouse's wheel goes further. What a touchpad reports begins with less, and comes in a row. */
const NOTCH_PX = 30;
/** A touchpad reports with every frame, but pauses at a row's slow end. A Mac's mouse has no notch below 4 px. */
const ROW_PAUSE_MS = 40;
const SLOW_PX = 4;
const SLOW_PAUSE_MS = 100;
/** Reported when two fingers part by a tenth. */
const PINCH_STEP = 10;

/** Finds the steps in what a wheel reports: each notch of a mouse, a flick on a touchpad, and each tenth of a pinch. */
export class WheelSteps {
  private rowEnd = Number.NEGATIVE_INFINITY;
  private pinched = 0;

  /** Call with every event, in their order. */
  isStep({ deltaY, ctrlKey, timeStamp }: Pick<WheelEvent, "deltaY" | "ctrlKey" | "timeStamp">): boolean {
    if (deltaY === 0) return false;
    const goesOn = timeStamp - this.rowEnd < (Math.abs(deltaY) < SLOW_PX ? SLOW_PAUSE_MS : ROW_PAUSE_MS);
    if (!goesOn && Math.abs(deltaY) >= NOTCH_PX) return true;
    this.rowEnd = timeStamp;
    if (!goesOn) {
      this.pinched = 0;
      return true;
    }
    if (ctrlKey) this.pinched += deltaY;
    if (Math.abs(this.pinched) < PINCH_STEP) return false;
    this.pinched %= PINCH_STEP;
    return true;
  }
}
