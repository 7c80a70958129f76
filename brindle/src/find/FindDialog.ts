import { commandKeyOf, type Disposer } from "../../../base/index.ts";
import { getParentBlock } from "../blocks/container/navigation.ts";
import { cancelEvent } from "../blocks/keyboard/cancelEvent.ts";
import {
  hasCtrlOrCmd,
  hasCtrlOrCmdOnly,
  isControlEvent,
  isEnterOnly,
  isEscape,
} from "../blocks/keyboard/keyboardTypes.ts";
import type { Editor } from "../editor/Editor.ts";
import { findAgain } from "../editor/selection.ts";
import type { SelectionState } from "../editor/SelectionState.ts";
import { t } from "../locale/i18n.ts";
import { listenToKeys } from "../ui/dialog/dialogKeys.ts";
import { PopoverDialog } from "../ui/dialog/PopoverDialog.ts";
import { FindPanel, MAX_FIND_LENGTH } from "./FindPanel.ts";
import * as highlight from "./highlight.ts";
import { replaceAll, replaceCurrentHighlightText } from "./replace.ts";

const SEARCH_DELAY_MS = 300;
const MARGIN_PX = 12;

/** Find and replace, in a panel at the editor's top right corner. The note can be written in while it shows. */
export class FindDialog {
  private readonly panel = new FindPanel();
  private dialog: PopoverDialog | null = null;
  /** What the marks were made for. */
  private oldText = "";
  /** The selection when the panel opened: a search begins there, and closing without a match returns to it. */
  private origin: SelectionState | null = null;
  /** Where the panel has left the caret, if that was behind a match. */
  private lastMatch: SelectionState | null = null;
  /** The search that waits for a pause: for a new text, or again because the note has changed. */
  private pending: { isForNewText: boolean; cancel: Disposer } | null = null;
  /** Which of the note's steps are replacements that were made since something was last typed in the panel. */
  private replacements = { start: 0, end: 0 };

  constructor(private readonly editor: Editor) {
    const { root, findField, buttons } = this.panel;
    listenToKeys(root, (event) => this.handleKey(event));
    root.addEventListener("input", () => this.forgetReplacements());
    findField.addEventListener("input", (event) => (event.isComposing ? this.cancelSearch() : this.searchSoon()));
    findField.addEventListener("compositionend", () => this.searchSoon());
    buttons.prev.addEventListener("click", () => this.gotoPrev());
    buttons.next.addEventListener("click", () => this.gotoNext());
    buttons.more.addEventListener("click", () => this.showReplace());
    buttons.find.addEventListener("click", () => this.findNext());
    buttons.replace.addEventListener("click", () => this.replace());
    buttons.replaceAll.addEventListener("click", () => this.replaceAll());
    buttons.close.addEventListener("click", () => this.hide());
  }

  show({ showFindAndReplace = false } = {}): void {
    const { editor, panel } = this;
    this.forgetReplacements();
    if (editor.hasFocus() || !this.isVisible()) {
      this.origin = editor.saveSelectionState();
      const selected = editor.hasFocus() ? editor.getSelectedText() : "";
      if (selected && selected.length < MAX_FIND_LENGTH) panel.findField.value = selected;
    }
    panel.showReplaceRows(showFindAndReplace);
    this.oldText = "";
    this.findNext();

    const startsAtReplace = showFindAndReplace && panel.findField.value !== "" && !editor.isReadOnly();
    const takeFocus = () => focusField(startsAtReplace ? panel.replaceField : panel.findField);
    if (!this.isVisible()) this.openDialog(() => panel.root.contains(document.activeElement) || takeFocus());
    // At once, where the panel allows it: the next key would replace the text that is selected in the note.
    takeFocus();
  }

  hide(): void {
    this.cancelSearch();
    this.dialog?.hide(true);
    this.editor.clearHighlight({ keepReplaceResult: false });
  }

  isVisible(): boolean {
    return this.dialog?.isVisible() ?? false;
  }

  isMyPopover(popover: unknown): boolean {
    return this.isVisible() && popover === this.dialog?.popover;
  }

  /** After a change of the note: the marks follow it at the next pause, and the current match stays. */
  research(): void {
    if (!this.isVisible() || this.pending?.isForNewText) return;
    this.schedule(false, () => this.refresh());
  }

  /** Searches at once for a new text, or goes on to the next match of the old one. */
  findNext({ keepSearchResult = false } = {}): void {
    const { editor } = this;
    if (this.panel.findField.value === this.oldText && this.hasMarks()) return this.gotoNext();
    this.cancelSearch();
    this.oldText = this.panel.findField.value;
    editor.highlightText(this.oldText, { keepReplaceResult: keepSearchResult });
    const end = this.origin && findAgain(editor, this.origin.endCaret, this.origin.endOldData);
    const place = end && { endBlock: end.block, endOffset: end.offset };
    highlight.gotoHighlight(editor, highlight.getNextHighlightIndexAfterSelection(editor, place));
    this.showResult();
  }

  gotoNext(): void {
    this.move(highlight.gotoNextHighlight);
  }

  gotoPrev(): void {
    this.move(highlight.gotoPrevHighlight);
  }

  /** Puts the caret behind the match to which the last search has led. False without one. */
  selectMatch(): boolean {
    const { editor, lastMatch } = this;
    return highlight.selectBehindHighlight(editor) || (lastMatch !== null && editor.restoreSelectionState(lastMatch));
  }

  showFindOnly(): void {
    this.panel.showReplaceRows(false);
  }

  showReplace(): void {
    this.panel.showReplaceRows(true);
    focusField(this.editor.isReadOnly() ? this.panel.findField : this.panel.replaceField);
  }

  destroy(): void {
    this.cancelSearch();
    this.dialog?.destroy();
    this.dialog = null;
    this.panel.root.remove();
  }

  private handleKey(event: KeyboardEvent): void {
    const shortcut = hasCtrlOrCmdOnly(event) && commandKeyOf(event);
    const { findField, replaceField } = this.panel;
    const isTab = event.key === "Tab" && !isControlEvent(event);
    if (isEscape(event)) this.hide();
    // The buttons between the two fields have their turn on the way back.
    else if (isTab && event.target === findField && replaceField.matches(":enabled") && replaceField.checkVisibility())
      focusField(replaceField);
    else if (isEnterOnly(event) && event.target === findField) this.findNext();
    else if (shortcut === "f") focusField(findField);
    else if (shortcut === "h") this.showReplace();
    else if (!this.undoOrRedo(event)) return;
    cancelEvent(event);
  }

  /** @returns false when the browser is to take back what was typed in the fields, or to bring it again. */
  private undoOrRedo(event: KeyboardEvent): boolean {
    const { editor } = this;
    if (!hasCtrlOrCmd(event) || event.altKey || editor.isReadOnly()) return false;
    const { start, end } = this.replacements;
    const done = editor.undoState.countDone();
    const key = commandKeyOf(event);
    const isUndo = key === "z" && !event.shiftKey && done > start && done <= end;
    const isRedo = key === (event.shiftKey ? "z" : "y") && done >= start && done < end && editor.undoState.canRedo();
    if (isUndo) editor.undo();
    else if (isRedo) editor.redo();
    return isUndo || isRedo;
  }

  private rememberReplacement(): void {
    const { start, end } = this.replacements;
    const done = this.editor.undoState.countDone();
    const isNext = done > start && done <= end + 1;
    this.replacements = { start: isNext ? start : done - 1, end: done };
  }

  private forgetReplacements(): void {
    this.replacements = { start: 0, end: 0 };
  }

  private searchSoon(): void {
    this.schedule(true, () => (this.panel.findField.value === this.oldText ? this.refresh() : this.findNext()));
  }

  private schedule(isForNewText: boolean, search: () => void): void {
    this.cancelSearch();
    const run = () => {
      this.pending = null;
      search();
    };
    this.pending = { isForNewText, cancel: this.editor.later(run, SEARCH_DELAY_MS) };
  }

  private cancelSearch(): void {
    this.pending?.cancel();
    this.pending = null;
  }

  /** A key in the note removes them. */
  private hasMarks(): boolean {
    return highlight.getHighlightCount(this.editor) > 0;
  }

  private move(step: (editor: Editor) => unknown): void {
    if (this.hasMarks()) step(this.editor);
    else this.refresh({ scroll: true });
    this.showResult();
  }

  /** Marks the old text anew. The current match stays; without one, the match at the caret becomes current. */
  private refresh({ scroll = false } = {}): void {
    const { editor } = this;
    const mark = highlight.getCurrentHighligh(editor);
    const endBlock = getParentBlock(mark);
    const oldIndex = highlight.getCurrentHighlighIndex(editor);
    const place =
      mark && endBlock
        ? { endBlock, endOffset: highlight.locateHighlight(mark, endBlock).end }
        : editor.getSelectionDetail();
    editor.highlightText(this.oldText, { keepReplaceResult: true });
    // The offsets of a match in a box say nothing about its place in the text.
    const keepsIndex = mark && highlight.isReadonlyHighlight(mark) && oldIndex < highlight.getHighlightCount(editor);
    const index = keepsIndex ? oldIndex : highlight.getNextHighlightIndexAfterSelection(editor, place);
    highlight.gotoHighlight(editor, index, { scroll });
    this.showResult();
  }

  private replace(): void {
    const { editor } = this;
    const [search, replacement] = [this.panel.findField.value, this.panel.replaceField.value];
    if (!search || search === replacement) return;
    const mark = highlight.getCurrentHighligh(editor);
    // Nothing is replaced that the user has not seen marked.
    if (!mark || search !== this.oldText) return this.findNext();
    const isReplaced = !highlight.isReadonlyHighlight(mark) && replaceCurrentHighlightText(editor, search, replacement);
    if (!isReplaced) return this.gotoNext();
    this.rememberReplacement();
    this.showResult();
  }

  private replaceAll(): void {
    const { editor } = this;
    const [search, replacement] = [this.panel.findField.value, this.panel.replaceField.value];
    const count = search && search !== replacement ? replaceAll(editor, search, replacement) : 0;
    if (count === 0) return;
    this.rememberReplacement();
    this.cancelSearch();
    this.oldText = search;
    editor.clearHighlight({ keepReplaceResult: true });
    this.showResult();
    editor.callbacks.onReplaceAll?.(editor, count, search, replacement);
  }

  private showResult(): void {
    const { editor } = this;
    this.panel.showResult({
      searched: this.oldText !== "",
      index: highlight.getCurrentHighlighIndex(editor),
      count: highlight.getHighlightCount(editor),
      readOnly: editor.isReadOnly(),
    });
  }

  private openDialog(onShown: () => void): void {
    const { editor } = this;
    const { root } = this.panel;
    const { popoverTarget = editor.rootContainer(), getReferenceClientRect } = editor.options.findDialog ?? {};
    const getCorner = () => {
      const { right, top } = popoverTarget.getBoundingClientRect();
      return new DOMRect(Math.max(right - root.offsetWidth - MARGIN_PX, 0), Math.max(top, 0) + MARGIN_PX, 0, 0);
    };
    this.dialog?.destroy();
    this.dialog = new PopoverDialog(editor, {
      content: root,
      label: t("find.findButton"),
      popoverOptions: {
        commandTarget: editor.rootContainer(),
        popoverTarget,
        hideOnClick: false,
        trigger: "manual",
        maxWidth: "none",
        getReferenceClientRect: () => getReferenceClientRect?.(popoverTarget, root) ?? getCorner(),
      },
      allowsBlockMenu: true,
      keepSelection: true,
      onShown,
      onHidden: () => this.handleHidden(),
    });
    this.dialog.popover.hidable = false;
    this.dialog.show();
  }

  /** Writing goes on where the search has led. Whoever has gone on writing in the note stays where they are. */
  private handleHidden(): void {
    const { editor, origin } = this;
    this.destroy();
    this.origin = null;
    if (!origin || !editor.loaded || editor.hasFocus()) return;
    editor.rootContainer().focus({ preventScroll: true });
    this.lastMatch = highlight.selectBehindHighlight(editor) ? editor.saveSelectionState() : null;
    if (!this.lastMatch) editor.restoreSelectionState(origin);
  }
}

function focusField(field: HTMLInputElement): void {
  field.focus({ preventScroll: true });
  field.select();
}
