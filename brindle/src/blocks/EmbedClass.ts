import type { DocData, EmbedData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import type { BlockMenuItem, CommandItem } from "../interface/CommandItem.ts";
import type { InsertBlockOptions } from "../interface/editOptions.ts";
import type { QuickInsertMenuItem } from "../interface/QuickInsertMenuItem.ts";
import type { BlockData } from "../text/BlockData.ts";
import type { BlockClass } from "./BlockClass.ts";
import type { SelectionDetail } from "./selection/SelectionDetail.ts";

export interface EmbedOptions {
  menuItems?: BlockMenuItem[];
  autoSuggestItems?: QuickInsertMenuItem[];
  /** Height in px of the overlay in which the embed's source is edited. */
  editorHeight?: number;
  /** The picture that follows a drag shows the content alone, not the whole block. */
  dragBlockContent?: boolean;
}

/** Where an arrow key takes the caret; null leaves that to the editor. */
export type ArrowMove = { block: HTMLElement; offset: number; stop?: undefined } | { stop: true } | null;

/** The plug-in of one embed type. One object serves every editor, so a block's state belongs on its elements. */
export interface EmbedClass {
  createElement: (editor: Editor, container: HTMLElement, embedData: EmbedData, data: BlockData) => HTMLElement;
  saveData: (editor: Editor, element: HTMLElement) => EmbedData;
  updateData: (editor: Editor, element: HTMLElement, embedData: EmbedData, data: BlockData) => void;

  deleteElement?: (block: HTMLElement, element: HTMLElement) => void;
  saveSelectionData?: (editor: Editor, element: HTMLElement) => EmbedData;
  /** True when a selection inside the embed was cleared. */
  clearSelection?: (editor: Editor, element: HTMLElement) => boolean;
  getEmbedOptions?: (editor: Editor) => EmbedOptions;
  getEmbedPermission?: (editor: Editor, block: HTMLElement) => { deleteNotAllowed?: boolean; dragNotAllowed?: boolean };
  getAbstract?: (block: HTMLElement, element: HTMLElement) => string;
  getToolbarOptions?: (block: HTMLElement) => CommandItem[] | null;
  getContextMenuData?: (
    block: HTMLElement,
    element: HTMLElement,
    detail: SelectionDetail,
    target: Node,
  ) => CommandItem[];
  /** Per operation of the block menu, whether it is disabled. */
  getBlockMenuOptions?: (editor: Editor, block: HTMLElement) => Record<string, boolean>;
  /** The element to picture while the block is dragged. */
  handleSnapShotBlock?: (block: HTMLElement) => HTMLElement;
  notify?: (block: HTMLElement, element: HTMLElement, command: string, data?: unknown) => void;
  adjustArrowMove?: (
    editor: Editor,
    event: KeyboardEvent,
    caretDetail: unknown,
    block: HTMLElement,
    offset: number,
    direction: "left" | "right",
  ) => ArrowMove;

  // An answer of true means "handled".
  handleKeydownEvent?: (block: HTMLElement, detail: SelectionDetail, event: KeyboardEvent) => boolean;
  handleEmbedMouseDown?: (block: HTMLElement, element: HTMLElement, event: MouseEvent) => boolean;
  handleEmbedClicked?: (block: HTMLElement, element: HTMLElement, event: MouseEvent) => boolean;

  handleEmbedMouseEnter?: (block: HTMLElement, element: HTMLElement, event: MouseEvent) => void;
  handleEmbedMouseLeave?: (block: HTMLElement, element: HTMLElement, event: MouseEvent) => void;
  handleSelectChanged?: (block: HTMLElement, detail: SelectionDetail) => void;
  handleUnselectChanged?: (block: HTMLElement, detail: SelectionDetail) => void;
  handleEmbedInserted?: (block: HTMLElement, element: HTMLElement, options: InsertBlockOptions) => void;
  removeComment?: (block: HTMLElement, element: HTMLElement, commentId: string) => void;

  toMarkdown?: (
    doc: DocData,
    containerKey: string,
    index: number,
    data: BlockData,
    embedData: EmbedData,
    options: unknown,
  ) => string | undefined;
  toStandardDoc?: BlockClass["toStandardDoc"];
}
