import type { Editor } from "../editor/Editor.ts";
import type { SuggestItem } from "../ui/suggest/SuggestOptions.ts";

/** An entry of the quick-insert menu. `subText` is what to type for it, as "/h1". */
export interface QuickInsertMenuItem extends SuggestItem {
  /** Counts only in a menu that has entries of the host. */
  order?: number;
  data?: {
    /** A hint under the name. */
    info?: string;
    /** Markup. */
    icon?: string;
    /** A further short key to find it by. */
    shortcut?: string;
    /** Also offered in an editor that is limited to Markdown. */
    supportMarkdown?: boolean;
    /** In place of the action that the id names. */
    onClick?: (editor: Editor, item: QuickInsertMenuItem) => unknown;
  };
}
