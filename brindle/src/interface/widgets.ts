// What the editor asks of its widgets. A host that brings its own derives them from these bases.
import type { SelectionDetail } from "../blocks/selection/SelectionDetail.ts";
import type { Editor } from "../editor/Editor.ts";
import type { SuggestOptions } from "../ui/suggest/SuggestOptions.ts";
import type { CommandItem } from "./CommandItem.ts";
import type { CommandStatus } from "./commands.ts";

export abstract class Hidable {
  /** With `force` at once, and even under the pointer. */
  abstract hide(force?: boolean): void;
  abstract isVisible(): boolean;
}

export abstract class Popover extends Hidable {}

export abstract class Menu extends Hidable {}

export abstract class Toolbar extends Hidable {}

export abstract class TextToolbar extends Hidable {
  /** Shows, moves or hides the toolbar to suit the selection. */
  abstract update(editor: Editor, force: boolean, event?: Event | null): void;
  abstract updateStatus(editor: Editor, status: CommandStatus): void;
  updatePosition?(): void;
  abstract isVisibleForTextBlock(): boolean;
  abstract on(name: "show", listener: () => void): unknown;
  abstract destroy(): void;
}

/** The bar over a link or box under the pointer. */
export abstract class EditableToolbar extends Hidable {
  abstract handleMouseMove(event: MouseEvent): boolean;
  abstract destroy(): void;
}

export abstract class Dialog {
  abstract show(options: object): void;
}

/** A dialog in the middle of the page. The standard dialogs show through it. */
export abstract class ModalDialog extends Dialog {
  abstract hide(): void;
  abstract isVisible(): boolean;
  abstract restoreSelectionState(): void;
}

/** The handle beside a block. */
export abstract class BlockMenuButton {
  /** Call when the table that it stands beside has moved. */
  abstract updatedXOffset(): void;
  abstract handleMouseMove(event: MouseEvent): boolean;
  abstract handleSelectionChanged(detail: SelectionDetail): boolean;
  abstract isShowMenu(): boolean;
  abstract hide(): void;
  abstract destroy(): void;
}

/** The suggestion list. It sees keys and mouse events before the editor, and answers true for those it takes. */
export abstract class AutoSuggest {
  /** `box` is the box being edited, and null while a new one is typed. */
  abstract show(parent: HTMLElement, box: HTMLElement | null, options: SuggestOptions, customData?: unknown): void;
  abstract updateKeyword(keyword: string): void;
  abstract options(): SuggestOptions;
  abstract getCustomData(): unknown;
  abstract rootElement(): HTMLElement | undefined;
  abstract handleKeydown(event: KeyboardEvent): boolean;
  abstract handleMouseDown(event: MouseEvent): boolean;
  abstract handleMouseUp(event: Event): boolean;
  abstract handleMouseMove(event: MouseEvent): boolean;
  abstract isVisible(): boolean;
  abstract isInPopper(node: Node): boolean;
  abstract isInBlock(block: HTMLElement): boolean;
  abstract hide(): void;
  destroy?(): void;
}

export abstract class Tooltip {
  abstract handleMouseMove(event: MouseEvent): boolean;
  abstract hide(): void;
  destroy?(): void;
}

export abstract class ContextMenu {
  abstract handleContextMenu(event: MouseEvent, editor: Editor): boolean;
  abstract hide(force?: boolean): void;
  isVisible?(): boolean;
  /** Closes the menu. The next event may open it again. */
  abstract destroy(): void;
}

export interface FloatMenuOptions {
  autoHide?: boolean;
  autoShow?: boolean;
  showMask?: boolean;
  onHidden?: () => void;
}

export abstract class FloatMenu {
  abstract show(
    editor: Editor,
    block: HTMLElement,
    anchor: HTMLElement,
    items: CommandItem[],
    options?: FloatMenuOptions,
  ): void;
  abstract destroy(): void;
}

/** Answers for selections that the page cannot express as a range, such as a rectangle of cells. */
export abstract class AgentSelector {
  abstract isSelected(): boolean;
  abstract clearSelection(): void;
  abstract destroy(): void;
}

/** The comment panel. */
export abstract class CommentsContainer {
  abstract handleSelectionChanged(detail: SelectionDetail): void;
  abstract destroy(): void;
}
