import type { BoxData } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";

/** One row of the suggestion list. */
export interface SuggestItem {
  id: string;
  text: string;
  /** Empty for no picture. */
  iconUrl?: string;
  subText?: string;
  /** Shown instead of `text`, to mark what matches the keyword. */
  parts?: { text: string; highlight?: boolean }[];
  disabled?: boolean;
  /** No answer to the keyword but something else to do: Enter takes it only after the arrow keys have gone there. */
  aside?: boolean;
  autoWrap?: boolean;
  className?: string;
  /** Belongs to whoever made the item. */
  data?: unknown;
  /** Only on the row that the list makes when it has nothing to show. */
  placeholder?: boolean;
}

export interface SuggestState {
  loading: boolean;
}

type Rendered = HTMLElement | null | undefined;

/** What the list shows and whom it tells. The list owns the record until it hides. */
export interface SuggestOptions {
  /** The block in which the list was opened. */
  target: HTMLElement;
  /** What has been typed after the trigger. */
  keyword: string;
  /** The trigger may be meant as text, as in "2 +": without a keyword, Enter takes no row but after an arrow key. */
  mayBeText?: boolean;
  /** Texts of the row of an empty list, before and after something has been typed. */
  placeholder?: string;
  placeholderNoMatch?: string;
  /** The caller's own. */
  data: { block: HTMLElement; offset: number; boxData?: BoxData };
  boxClass?: { prefix?: string; triggerMode?: string };
  /** A panel that the box type draws itself, instead of a list. */
  customSuggest?: boolean;
  customSuggestTheme?: string;
  customType?: string;
  /** Rows drawn by `renderSuggestItem` can be chosen only with this. */
  enableSelectItem?: boolean;
  /** In px. */
  suggestMaxHeight?: number;

  /** A failure counts as an empty answer. */
  getSuggest(keyword: string): Promise<SuggestItem[]>;
  selectSuggest(target: HTMLElement, item: SuggestItem): unknown;
  /** True when it has handled Enter, so that no row is chosen. */
  onReturn?(options: SuggestOptions): boolean | undefined;
  renderSuggestItem?(editor: Editor, item: SuggestItem, options: SuggestOptions): HTMLElement;
  renderSuggestHeader?(editor: Editor, items: SuggestItem[], options: SuggestOptions, state: SuggestState): Rendered;
  renderSuggestFooter?(editor: Editor, items: SuggestItem[], options: SuggestOptions, state: SuggestState): Rendered;
  /** What shows while items load. `content` is what shows now. */
  renderLoading?(
    editor: Editor,
    keyword: string,
    content: HTMLElement,
    items: SuggestItem[],
    options: SuggestOptions,
  ): Rendered;
  onHidden?(options: SuggestOptions, customData: unknown): void;
}
