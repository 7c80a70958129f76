import type { Editor } from "../editor/Editor.ts";
import type { CommandStatus } from "./commands.ts";

/** One entry of a menu or toolbar. Its callbacks get the same record back. */
export interface CommandItem {
  id: string;
  /** "-" makes a separator. */
  text?: string;
  /** What a screen reader calls a button that has only an icon. */
  label?: string;
  /** Markup. */
  icon?: string;
  /** As in "CtrlOrCmd+Shift+V". */
  shortCut?: string;
  checked?: boolean;
  disabled?: boolean;
  onClick?: (event: Event, item: CommandItem) => unknown;
  /** May change `checked`, `disabled`, `color` and `bgColor` of the item. */
  updateStatus?: (editor: Editor, item: CommandItem, status: CommandStatus) => void;
  subItems?: CommandItem[];
  subItemsType?: "menu" | "button";
  subItemsArrow?: boolean;
  /** Belongs to whoever made the item. */
  data?: unknown;
  /** Shown instead of a generated element. */
  element?: HTMLElement;
  className?: string;
  color?: string;
  bgColor?: string;
  showIconAndText?: boolean;
  /** Second line of the tooltip. */
  infoText?: string;
  groupHeader?: boolean;
}

/** An entry of the block menu. */
export interface BlockMenuItem extends Omit<CommandItem, "onClick" | "subItems"> {
  /** Entries are sorted by it. */
  order?: number;
  /** Also offered in an editor that is limited to Markdown. */
  supportMarkdown?: boolean;
  onClick?: (editor: Editor, item: BlockMenuItem) => unknown;
  subItems?: BlockMenuItem[];
}

export const ITEM_SEP: CommandItem = { id: "", text: "-" };

/** The groups that have items, with a separator between them. */
export function joinItemGroups(...groups: (CommandItem[] | null | undefined)[]): CommandItem[] {
  return groups.flatMap((group) => (group?.length ? [ITEM_SEP, ...group] : [])).slice(1);
}
