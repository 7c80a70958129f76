import type { BlockAlign, DocBlock, DocData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import type { BlockMenuItem, CommandItem } from "../interface/CommandItem.ts";
import type { CommandParams, CommandStatus } from "../interface/commands.ts";
import type { DeleteBlockOptions, InsertBlockOptions } from "../interface/editOptions.ts";
import type { QuickInsertMenuItem } from "../interface/QuickInsertMenuItem.ts";
import type { BlockData } from "../text/BlockData.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { RichTextOperations } from "../text/RichTextOperations.ts";
import type { SelectionDetail } from "./selection/SelectionDetail.ts";

export interface BlockOptions {
  /** The block holds one editable rich text. */
  textBlock: boolean;
  /** The block owns child containers. */
  complexBlock?: boolean;
  /** Typed at the end of a text block, it turns that block into one of this type. */
  prefix?: string;
  disableQuickInput?: boolean;
}

export type ToolbarPlace = "fixed" | "hover";
export type ChildChangeReason = "text-change" | "data-change" | "insert" | "delete";

export interface PointerPosition {
  x: number;
  y: number;
}

export interface ChildContainerData {
  id: string;
  blocks: DocBlock[];
}

export interface PasteData {
  doc?: DocData;
  text?: string;
  html?: string;
  fromEditor?: boolean;
  pasteAsText?: boolean;
}

/**
 * The hooks of one block type. One object serves every block of every editor, so a block's state belongs on its
 * element. Call hooks through their dispatchers, which supply the defaults.
 */
export interface BlockClass {
  /** The type's own fields for a new block. */
  createBlockTemplateData: (editor: Editor, data: Partial<BlockData>) => Partial<BlockData>;
  /** The block is not in the page yet. A throw marks the data as damaged: the block shows as a placeholder. */
  createBlockContent: (editor: Editor, id: string, data: BlockData, block: HTMLElement) => HTMLElement;
  /** Reads the type's fields back. A field given as undefined is cleared; one left out keeps its stored value. */
  saveData: (block: HTMLElement) => BlockData;
  /** Shows the type's fields of a whole record. */
  updateBlockData: (block: HTMLElement, data: BlockData) => void;
  getCaretPos: (block: HTMLElement, node: Node, offset: number) => number;
  /** A collapsed range at the offset; -1 is the end. */
  createRange: (block: HTMLElement, offset: number) => Range;

  // Required of text blocks.
  getTextElement?: (block: HTMLElement) => HTMLElement;
  /** With `holdsCaret`, the caret stays in front of text that comes in right at it. */
  updateBlockText?: (block: HTMLElement, text: RichTextOperations | RichTextDocument, holdsCaret?: boolean) => void;

  // Required of complex blocks.
  getSubContainerInComplexBlock?: (
    block: HTMLElement,
    container: HTMLElement,
    direction: "top" | "bottom",
  ) => HTMLElement | null;
  /** Gives every child container a new id, in the document and in the block's data. */
  replaceChildrenId?: (doc: DocData, data: BlockData) => void;

  getBlockOptions?: () => BlockOptions;
  getBlockMenuItems?: (editor: Editor) => BlockMenuItem[] | null;
  getBlockAutoSuggestItems?: (editor: Editor) => QuickInsertMenuItem[] | null;
  getChildContainersData?: (block: HTMLElement) => ChildContainerData[];
  saveSelectionData?: (block: HTMLElement) => BlockData;
  /** True when the block cleared a selection of its own. */
  clearSelection?: (block: HTMLElement) => boolean;
  executeBlockCommand?: (block: HTMLElement, command: string, params: CommandParams) => unknown;
  executeTextCommand?: (
    block: HTMLElement,
    command: string,
    start: number,
    end: number,
    params: CommandParams,
  ) => unknown;
  getBlockCommandStatus?: (block: HTMLElement) => CommandStatus;
  getTextCommandStatus?: (block: HTMLElement, offset: number, options: { selectNext: boolean }) => CommandStatus;
  getContainerAlign?: (block: HTMLElement, container: HTMLElement) => BlockAlign | null;
  getToolbarOptions?: (block: HTMLElement, detail: SelectionDetail, place: ToolbarPlace) => CommandItem[] | null;
  getTextToolbarOptions?: (block: HTMLElement, target: HTMLElement) => CommandItem[] | null;
  getContextMenuData?: (block: HTMLElement, detail: SelectionDetail, target: Node) => CommandItem[] | null;

  // An answer of true means "handled".
  handleKeydownEvent?: (block: HTMLElement, detail: SelectionDetail, event: KeyboardEvent) => boolean;
  handleSelectionChanged?: (
    block: HTMLElement,
    detail: SelectionDetail,
    lastEvent?: Event | null,
    lastPosition?: PointerPosition,
  ) => boolean;
  handleBlockClicked?: (block: HTMLElement, event: MouseEvent) => boolean;
  handleBlockMouseDown?: (block: HTMLElement, event: MouseEvent) => boolean;
  handleBlockMouseMove?: (block: HTMLElement, event: MouseEvent) => boolean;
  handlePaste?: (block: HTMLElement, data: PasteData, detail: SelectionDetail) => boolean;
  /** Refills a child container that became empty. */
  fixEmptyContainer?: (block: HTMLElement, options: InsertBlockOptions) => boolean;

  handleBlockMouseEnter?: (block: HTMLElement, event: MouseEvent) => void;
  handleBlockMouseLeave?: (block: HTMLElement, event: MouseEvent) => void;
  handleBlockFocusChanged?: (block: HTMLElement, focused: boolean) => void;
  handleBlockInserted?: (block: HTMLElement, options: InsertBlockOptions) => void;
  handleBlockLoaded?: (block: HTMLElement) => void;
  /** The block is still at the index. */
  handleBlockDeleted?: (container: HTMLElement, index: number, data: BlockData, options: DeleteBlockOptions) => void;
  /** The block is about to be rebuilt from the document. */
  handleBlockReload?: (container: HTMLElement, block: HTMLElement) => void;
  handleBlockTextChanged?: (block: HTMLElement) => unknown;
  handleChildBlockChanged?: (block: HTMLElement, child: HTMLElement, reason: ChildChangeReason) => void;

  /** Whether a block or box of that type may go into the block. */
  accept?: (block: HTMLElement, type: string) => boolean;
  /** Fields for the block that a split creates below this one. */
  createSplittedBlockData?: (block: HTMLElement) => Partial<BlockData>;
  highlightText?: (block: HTMLElement, keyword: string) => void;
  removeComment?: (block: HTMLElement, commentId: string) => void;
  notify?: (block: HTMLElement, command: string, data?: unknown) => unknown;

  getAbstract?: (block: HTMLElement) => string;
  toText?: (block: HTMLElement, start?: number, end?: number) => string;
  /** No answer leaves the block to the converter. */
  toMarkdown?: (
    doc: DocData,
    containerKey: string,
    index: number,
    data: BlockData,
    options: unknown,
  ) => string | undefined;
  toHtml?: (block: HTMLElement) => string;
  /** A document to export in the block's place. */
  toStandardDoc?: (editor: Editor, appId: string, docId: string, data: BlockData) => Promise<DocData | undefined>;
}
