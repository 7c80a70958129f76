import { EditableToolbar as EditableToolbarBase } from "../interface/widgets.ts";

/** The bar over a link or box under the pointer. It has no view yet, so it never shows and takes no event. */
export class EditorEditableToolbar extends EditableToolbarBase {
  handleMouseMove(): boolean {
    return false;
  }

  isVisible(): boolean {
    return false;
  }

  hide(): void {}

  destroy(): void {}
}
