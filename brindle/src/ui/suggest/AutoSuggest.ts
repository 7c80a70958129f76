import { delay, type Disposer } from "../../../../base/index.ts";
import { assert } from "../../../../commons/index.ts";
import { toText } from "../../blocks/blockText.ts";
import { getParentBlock } from "../../blocks/container/navigation.ts";
import { isModifierKey } from "../../blocks/keyboard/keyboardTypes.ts";
import { dispatchKey } from "../../blocks/keyboard/Keydown.ts";
import type { Editor } from "../../editor/Editor.ts";
import { AutoSuggest as AutoSuggestBase } from "../../interface/widgets.ts";
import { getEventElement, listen } from "../listen.ts";
import type { SuggestItem, SuggestOptions } from "./SuggestOptions.ts";
import { SuggestPopup, type SuggestRequest } from "./SuggestPopup.ts";

const SHOW_DELAY_MS = 100;
/** The Enter that ends a composition may arrive once more after it. */
const COMPOSITION_ENTER_MS = 100;
/** Whoever sees nothing happen for longer presses the key again. */
const ENTER_WAIT_MS = 1000;
const STEP_BY_KEY: Record<string, number> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

/**
 * The list of suggestions at the caret, one for each editor. It knows nothing of boxes: its caller loads the items,
 * feeds it the keyword and hears of the choice. The focus stays in the note, and it takes no command target.
 */
export class AutoSuggest extends AutoSuggestBase {
  private pending: { request: SuggestRequest; cancel: Disposer } | null = null;
  private shown: SuggestPopup | null = null;
  /** Where the trigger ends in the block's text. */
  private keywordOffset = 0;
  /** Came before the rows. It waits for them, but not past the next key. */
  private waitingEnter: KeyboardEvent | null = null;

  constructor(readonly editor: Editor) {
    super();
  }

  /**
   * A list opens after a moment, but counts as visible from now on. A panel opens at once, since the next keys are meant
   * for it. For the box that it already serves, it closes.
   */
  show(parentElement: HTMLElement, box: HTMLElement | null, options: SuggestOptions, customData?: unknown): void {
    const block = getParentBlock(parentElement) ?? options.target;
    const request = { block, box, options, customData };
    this.pending?.cancel();
    if (options.customSuggest) return this.showCore(request);
    this.pending = { request, cancel: this.editor.later(() => this.showCore(request), SHOW_DELAY_MS) };
  }

  hide(): void {
    const { shown } = this;
    this.pending?.cancel();
    this.pending = this.shown = this.waitingEnter = null;
    if (!shown) return;
    shown.dispose();
    shown.request.options.onHidden?.(shown.request.options, shown.request.customData);
  }

  override destroy(): void {
    this.hide();
  }

  isVisible(): boolean {
    if (this.shown && !this.shown.element.isConnected) this.hide();
    return this.pending !== null || this.shown !== null;
  }

  isInPopper(node: Node): boolean {
    return this.shown?.element.contains(node) ?? false;
  }

  isInBlock(block: HTMLElement): boolean {
    return Boolean(this.shown?.isInBlock(block) || (this.pending && block.contains(this.pending.request.block)));
  }

  rootElement(): HTMLElement | undefined {
    return this.shown?.element;
  }

  getCustomData(): unknown {
    return this.request?.customData;
  }

  /** Only while it is visible. */
  options(): SuggestOptions {
    assert(this.request, "the suggestion list is not shown");
    return this.request.options;
  }

  /** Also before the list has opened, so that a fast typist's first letters count. */
  updateKeyword(keyword: string): void {
    const options = this.request?.options;
    if (!options || options.keyword === keyword) return;
    options.keyword = keyword;
    this.shown?.requestLoad();
    this.shown?.keepOffCaret();
  }

  handleKeydown(event: KeyboardEvent): boolean {
    if (event.isComposing || !this.isVisible()) return false;
    if (this.waitingEnter && !isModifierKey(event.key)) {
      this.chooseByEnter(this.waitingEnter);
      return false;
    }
    const step = STEP_BY_KEY[event.key];
    if (!step && event.key !== "Escape" && event.key !== "Enter") return false;
    if (step && !this.isUnread && !this.shown?.rows.takesArrow(event.key)) return false;
    event.preventDefault();
    if (step) {
      this.shown?.rows.moveByKey(step);
    } else if (event.key === "Escape") {
      event.stopPropagation();
      this.hide();
    } else {
      this.handleEnter(event);
    }
    return true;
  }

  handleMouseDown(): boolean {
    return false;
  }

  /** True when the release closed the list. */
  handleMouseUp(event: Event): boolean {
    const element = getEventElement(event);
    if (!this.shown || this.isCaretBehindTrigger() || (element && this.isInPopper(element))) return false;
    this.hide();
    return true;
  }

  /** True when the pointer is over the list. */
  handleMouseMove(event: MouseEvent): boolean {
    const element = getEventElement(event);
    const isInside = element !== null && this.isInPopper(element);
    this.shown?.rows.followPointer(isInside ? element : null);
    return isInside;
  }

  private get request(): SuggestRequest | undefined {
    return (this.pending ?? this.shown)?.request;
  }

  /** The rows for the keyword are still on their way. */
  private get isUnread(): boolean {
    return this.pending !== null || this.shown?.isStale() === true;
  }

  private showCore(request: SuggestRequest): void {
    const isServed = request.box !== null && request.box === this.shown?.request.box;
    this.hide();
    if (isServed || !request.block.isConnected) return;

    const { startOffset = 0 } = this.editor.getSelectionDetail();
    this.keywordOffset = startOffset - request.options.keyword.length;
    const shown = (this.shown = new SuggestPopup(this.editor, request, this));
    const rowOf = (event: Event) => shown.rows.find(getEventElement(event));
    shown.own(listen(shown.element, "click", (event) => this.choose(rowOf(event)?.suggestData)));
    // A box type's own panel may hold fields, which need the focus. Everywhere else the note keeps it.
    if (!request.options.customSuggest)
      shown.own(listen(shown.element, "mousedown", (event) => event.preventDefault()));
  }

  private handleEnter(event: KeyboardEvent): void {
    if (Date.now() - (this.editor.compositionData.endTime ?? 0) < COMPOSITION_ENTER_MS) return;
    const options = this.options();
    // A panel is no list: the Enter is on its way there.
    if (options.onReturn?.(options) || options.customSuggest) return;
    event.stopPropagation();
    if (this.isUnread && (options.keyword || !options.mayBeText)) void this.chooseWhenLoaded(event);
    else this.chooseByEnter(event);
  }

  /** A quick typist's Enter means the keyword as typed. What was in view is taken only if the rows are slow to come. */
  private async chooseWhenLoaded(event: KeyboardEvent): Promise<void> {
    if (this.pending) this.showCore(this.pending.request);
    this.waitingEnter = event;
    await Promise.race([this.shown?.loadNow(), delay(this.shown?.lead ? 0 : ENTER_WAIT_MS)]);
    if (this.waitingEnter === event) this.chooseByEnter(event);
  }

  private chooseByEnter(event: KeyboardEvent): void {
    const item = this.shown?.lead;
    if (item && !item.disabled) this.choose(item);
    else this.leaveEnter(event);
  }

  /** With nothing to choose, the Enter does what it does without a list. */
  private leaveEnter(event: KeyboardEvent): void {
    this.hide();
    if (!this.editor.callbacks.onKeyDown?.(this.editor, event)) dispatchKey(this.editor, event);
  }

  private choose(item: SuggestItem | undefined): void {
    const options = this.shown?.request.options;
    if (!item || !options || (options.renderSuggestItem && !options.enableSelectItem)) return;
    this.hide();
    if (!item.disabled) options.selectSuggest(options.target, item);
  }

  private isCaretBehindTrigger(): boolean {
    const prefix = this.request?.options.boxClass?.prefix;
    const { startBlock, startOffset } = this.editor.getSelectionDetail();
    if (!prefix || !startBlock || startBlock !== this.request?.block) return false;
    const triggerOffset = toText(startBlock, 0, startOffset).lastIndexOf(prefix);
    return triggerOffset >= 0 && triggerOffset === this.keywordOffset - prefix.length;
  }
}
