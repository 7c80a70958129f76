import type { BoxData, TextOp } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import type { SuggestItem, SuggestOptions, SuggestState } from "../../ui/suggest/SuggestOptions.ts";
import type { SelectionDetail } from "../selection/SelectionDetail.ts";

/** The fields of a box that belong to its type. */
export type BoxFields = Record<string, unknown>;

interface Decorated {
  classes?: string[];
  attributes?: Record<string, string>;
}

export interface BoxInputChild extends Decorated {
  type: "input";
  inputId: string;
  /** "select" and "checkbox" are form controls; any other type only shows its value. */
  inputType: string;
  value?: string;
  items?: { value: string; text: string }[];
  width?: number;
  checked?: boolean;
  disabled?: boolean;
  placeholder?: string;
  inlineStyle?: string;
}

export type BoxNodeChild =
  | (Decorated & { type: "text"; text: string })
  | (Decorated & { type: "image"; src: string })
  | (Decorated & { type: "br" })
  | (Decorated & { type: "a"; href?: string; id?: string; text?: string; download?: string })
  | BoxInputChild;

/** What the element of a box holds. Its attributes win over those that the framework sets. */
export interface BoxNode extends Decorated {
  children?: BoxNodeChild[];
}

/** A type of inline box: an object inside a text that behaves like one character. */
export interface BoxClass {
  /** Called at every redraw of the text; the element is rebuilt only when the answer differs. */
  createNode(editor: Editor, data: BoxData): BoxNode;
  /** Called for every box of the type after its text was redrawn. */
  updateBox?(editor: Editor, data: BoxData, box: HTMLElement): Promise<void> | void;
  handleBoxInserted?(editor: Editor, data: BoxData, block: HTMLElement, offset: number): void;
  handleBoxClicked?(editor: Editor, data: BoxData, block: HTMLElement, event: MouseEvent): void;
  getToolbarOptions?(editor: Editor, box: HTMLElement): CommandItem[] | null;
  /** Plain rich text that stands for the box in exported documents. */
  toStandardText?(editor: Editor, data: BoxData): Promise<TextOp[] | undefined>;

  /** Typing it opens the type's suggestions or inserts a box. */
  prefix?: string;
  /**
   * With "any" the prefix triggers even when text follows the caret. With "word" it must also begin a word, and white
   * space, a digit or another prefix behind it shows that it was text.
   */
  triggerMode?: "any" | "word";
  available?(editor: Editor): boolean;
  supportMarkdown?: boolean;
  /** The data of a box that is inserted without a chosen item; nothing cancels. */
  createBoxData?(editor: Editor): Promise<BoxFields | null | undefined>;
  /** Insert a box at once and open its panel, in place of a list. */
  insertDefaultThenEdit?: boolean;

  /** A type without it has no suggestion list. */
  getItems?(editor: Editor, keyword: string): Promise<SuggestItem[]>;
  createBoxDataFromItem?(editor: Editor, item: SuggestItem): BoxFields;
  /** Takes the chosen item when there is no `createBoxDataFromItem`. */
  handleBoxItemSelected?(editor: Editor, item: SuggestItem, options: SuggestOptions): unknown;
  /** True uses up an Enter in the list without choosing an item. */
  handleReturn?(editor: Editor): boolean;
  /** Asked on each input while the list is open; true closes it. */
  isFullBox?(editor: Editor, detail: SelectionDetail): boolean;
  /** `data` is given when the list was editing a box. */
  handleAutoSuggestHidden?(editor: Editor, data?: BoxData): void;
  renderAutoSuggestItem?(editor: Editor, item: SuggestItem, options: SuggestOptions): HTMLElement;
  /** False leaves the items of this editor to the list, despite `renderAutoSuggestItem`. */
  rendersItems?(editor: Editor): boolean;
  renderAutoSuggestHeader?: SuggestEdgeRenderer;
  renderAutoSuggestFooter?: SuggestEdgeRenderer;
  renderAutoSuggestLoading?(
    editor: Editor,
    keyword: string,
    content: HTMLElement | null,
    items: SuggestItem[],
    options: SuggestOptions,
  ): HTMLElement | null;
  /** Items that the type draws itself can still be chosen. */
  enableAutoSuggestSelectItem?: boolean;
  /** In pixels. */
  autoSuggestMaxHeight?: number;
  customSuggest?: boolean;
  customSuggestTheme?: string;
  suggestPlaceholder?: string;
  suggestPlaceholderNoMatch?: string;
}

type SuggestEdgeRenderer = (
  editor: Editor,
  items: SuggestItem[],
  options: SuggestOptions,
  state: SuggestState,
) => HTMLElement | null;
