interface EditOptions {
  /** The edit replays an undo or redo: it is submitted, but neither checked nor recorded. */
  fromUndo?: boolean;
}

export interface InsertBlockOptions extends EditOptions {
  focusToBlock?: boolean;
  /** This user made the change. Only block hooks read it. */
  localAction?: boolean;
  /** It came inside another block, as in a table that was pasted. Only block hooks read it. */
  withParent?: boolean;
  /** With the caret inside a text, split the text and insert between the halves. */
  breakText?: boolean;
  /** Fit a new list item to the list that it follows. */
  autoCorrectList?: boolean;
}

export interface DeleteBlockOptions extends EditOptions {
  localAction?: boolean;
  /** A list item takes its nested items along. */
  withChildren?: boolean;
  /** Leave the container empty; the caller refills it. */
  noFixEmptyContainer?: boolean;
}

export interface UpdateBlockDataOptions extends EditOptions {
  /** Render the new data; off when the page shows it already. */
  updateBlock?: boolean;
  /** Lay the fields over the block's data instead of replacing it. */
  partial?: boolean;
  /** Do not call the host's `onStatusChanged`. */
  skipDirtyCallback?: boolean;
}

export interface UpdateBlockTextOptions extends EditOptions {
  /** Render the new text; off when the page shows it already. */
  updateBlock?: boolean;
  /** Change the page only. */
  updateLocalOnly?: boolean;
  /** Where the caret stands in the new text: behind what was typed, or where something was deleted. */
  caretOffset?: number;
  /** How much of what stands before the caret was typed, perhaps over a selection. */
  typedLength?: number;
}

export interface ReplaceBlockOptions extends EditOptions {
  focusToBlock?: boolean;
}
