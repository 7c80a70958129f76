import { FloatMenu as FloatMenuBase } from "../interface/widgets.ts";

/** A menu that a block opens at one of its elements. It has no view yet, so it never shows and takes no event. */
export class FloatMenu extends FloatMenuBase {
  show(): void {}

  destroy(): void {}
}
