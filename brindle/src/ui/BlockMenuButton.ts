import type { Editor } from "../editor/Editor.ts";
import { BlockMenuButton as BlockMenuButtonBase } from "../interface/widgets.ts";

/** The handle beside a block. It has no view yet, so it never shows and takes no event. */
export class BlockMenuButton extends BlockMenuButtonBase {
  constructor(readonly editor: Editor) {
    super();
  }

  handleMouseMove(): boolean {
    return false;
  }

  handleSelectionChanged(): boolean {
    return false;
  }

  hide(): void {}

  destroy(): void {}
}
