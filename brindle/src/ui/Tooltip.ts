import type { Editor } from "../editor/Editor.ts";
import { Tooltip as TooltipBase } from "../interface/widgets.ts";

/** The hint on a button under the pointer. It has no view yet, so it never shows and takes no event. */
export class Tooltip extends TooltipBase {
  constructor(readonly editor: Editor) {
    super();
  }

  handleMouseMove(): boolean {
    return false;
  }

  hide(): void {}
}
