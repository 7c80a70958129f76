import { TextToolbar as TextToolbarBase } from "../interface/widgets.ts";

/** The bar over the selection. It has no view yet, so it never shows and takes no event. */
export class TextToolbar extends TextToolbarBase {
  update(): void {}

  updateStatus(): void {}

  isVisible(): boolean {
    return false;
  }

  isVisibleForTextBlock(): boolean {
    return false;
  }

  on(): void {}

  hide(): void {}

  destroy(): void {}
}
