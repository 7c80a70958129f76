import type { Editor } from "../editor/Editor.ts";
import { AutoSuggest as AutoSuggestBase } from "../interface/widgets.ts";

/** The list of suggestions at the caret. It has no view yet, so it never shows and takes no event. */
export class AutoSuggest extends AutoSuggestBase {
  constructor(readonly editor: Editor) {
    super();
  }

  handleKeydown(): boolean {
    return false;
  }

  handleMouseDown(): boolean {
    return false;
  }

  handleMouseUp(): boolean {
    return false;
  }

  handleMouseMove(): boolean {
    return false;
  }

  isVisible(): boolean {
    return false;
  }

  isInPopper(): boolean {
    return false;
  }

  isInBlock(): boolean {
    return false;
  }

  hide(): void {}
}
