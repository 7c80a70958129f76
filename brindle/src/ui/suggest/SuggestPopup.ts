import { type Disposer, Owner } from "../../../../base/index.ts";
import { getBlockToolsContainer } from "../../blocks/blockElement.ts";
import type { Editor } from "../../editor/Editor.ts";
import { triggerElementRemoveEvent } from "../../editor/elementsRemoveListener.ts";
import { createElement, fixContainerForFullscreen, getRangeRect, getScrollContainer } from "../../utils/dom.ts";
import { markPopoverForEditor, registerAtAnchor, unregisterFromAnchor } from "../popoverRegistry.ts";
import { createPopup, getFlipOptions, getPopupContentBox, isConfined } from "../positioning.ts";
import type { Placement, Popup, PopupProps } from "../positioning.ts";
import { createLoadingElement, createPlaceholderItem, createSuggestContent } from "./suggestContent.ts";
import type { SuggestItem, SuggestOptions, SuggestState } from "./SuggestOptions.ts";
import { SuggestRows } from "./SuggestRows.ts";

const DEFAULT_Z_INDEX = 1801;
const LOAD_DELAY_MS = 100;
const MAX_HEIGHT_PX = 300;
const MAX_HEIGHT_SHARE = 0.6;
const FLAG_STYLE = "position:absolute;z-index:var(--orv-editor-z-auto-suggest-target-flag);opacity:0;width:20px;";
const MOBILE_FALLBACKS: Placement[] = ["top-start", "bottom-start", "right", "left"];

/** A formula reaches above and below the line that its box takes. */
function getBoxRect(box: HTMLElement): DOMRect {
  const { left, top, bottom, width } = box.getBoundingClientRect();
  const picture = box.querySelector("svg, img")?.getBoundingClientRect();
  const start = Math.min(top, picture?.top ?? top);
  return new DOMRect(left, start, width, Math.max(bottom, picture?.bottom ?? bottom) - start);
}

export interface SuggestRequest {
  block: HTMLElement;
  /** The box being edited; null while a new one is typed. */
  box: HTMLElement | null;
  options: SuggestOptions;
  customData: unknown;
}

/** One opening of the suggestion list: its popup, its place and the loading of its items. */
export class SuggestPopup extends Owner {
  readonly rows: SuggestRows;
  /** The anchor: an invisible element at the caret. */
  private readonly flag = createElement("div");
  private readonly popup: Popup;
  private items: SuggestItem[] = [];
  private content: HTMLElement = createLoadingElement();
  private drawnKeyword: string | null = null;
  /** Was highlighted when its row went for those of another keyword. */
  private lastLead: SuggestItem | undefined;
  private cancelLoad: Disposer | null = null;

  /** `list` is hidden when the anchor leaves the page. */
  constructor(
    private readonly editor: Editor,
    readonly request: SuggestRequest,
    list: { hide(): void },
  ) {
    super();
    const { block, options } = request;
    this.rows = new SuggestRows(editor);
    this.flag.style.cssText = FLAG_STYLE;
    this.placeFlag(this.getReferenceRect());
    getBlockToolsContainer(block, true).append(this.flag);
    const key = registerAtAnchor(this.flag, list);

    this.popup = createPopup(this.flag, this.getProps());
    markPopoverForEditor(this.popup, editor);
    this.element.classList.toggle("mobile", editor.options.isMobile);
    this.element.classList.toggle("reference-hidden", isConfined(editor.options.popover ?? {}));
    if (options.customType) this.element.dataset.customType = options.customType;
    this.own(() => {
      this.cancelLoad?.();
      this.rows.replace([], () => false);
      unregisterFromAnchor(this.flag, key);
      triggerElementRemoveEvent(this.element, (editor.parentEditor ?? editor).events);
      this.popup.destroy();
      this.flag.remove();
    });

    if (request.box) this.followBox();
    this.draw([], { loading: true });
    this.popup.show();
    if (options.customSuggest) void this.loadNow();
    else this.requestLoad();
  }

  get element(): HTMLElement {
    return this.popup.popper;
  }

  /** What Enter takes. While rows are on their way that is what was in view, if it answers the new keyword as well. */
  get lead(): SuggestItem | undefined {
    const { rows, lastLead, request } = this;
    const isAnswer = lastLead?.text.toLowerCase().includes(request.options.keyword.toLowerCase());
    return rows.active?.suggestData ?? (isAnswer ? lastLead : undefined);
  }

  isInBlock(block: HTMLElement): boolean {
    return block.contains(this.flag);
  }

  /** Waits for a pause in the typing. */
  requestLoad(): void {
    this.cancelLoad?.();
    this.cancelLoad = this.editor.later(() => this.load(), LOAD_DELAY_MS);
  }

  /** A long keyword wraps into the line that the popup covers. */
  keepOffCaret(): void {
    const caret = this.getReferenceRect();
    const box = this.element.getBoundingClientRect();
    if (caret.right < box.left || caret.left > box.right || caret.bottom < box.top || caret.top > box.bottom) return;
    this.placeFlag(caret);
    void this.popup.popperInstance?.update();
  }

  /** Loads without waiting for a pause. */
  loadNow(): Promise<void> {
    this.cancelLoad?.();
    return this.load();
  }

  /** The rows on show, if any, answer another keyword. */
  isStale(): boolean {
    return this.drawnKeyword !== this.request.options.keyword;
  }

  /** A formula grows while it is edited, and would slip under its own panel. */
  private followBox(): void {
    const observer = new ResizeObserver(() => {
      this.placeFlag(this.getReferenceRect());
      void this.popup.popperInstance?.update();
    });
    observer.observe(this.request.block);
    this.own(() => observer.disconnect());
  }

  private async load(): Promise<void> {
    const { options } = this.request;
    const { keyword } = options;
    this.drawnKeyword = null;
    this.lastLead = this.rows.active?.suggestData ?? this.lastLead;
    this.rows.replace([], () => false);
    const loading = options.renderLoading?.(this.editor, keyword, this.content, this.items, options);
    this.setContent(loading ?? createLoadingElement());
    let items: SuggestItem[] = [];
    try {
      items = await options.getSuggest(keyword);
    } catch (error) {
      console.error(error);
    }
    if (this.disposed || options.keyword !== keyword) return;
    this.drawnKeyword = keyword;
    this.lastLead = undefined;
    this.draw(items, { loading: false });
  }

  private draw(items: SuggestItem[], state: SuggestState): void {
    const { options } = this.request;
    this.items = items.length > 0 ? items : [createPlaceholderItem(options)];
    const { root, rows } = createSuggestContent(this.editor, this.items, options, state);
    const roomPx = getScrollContainer(this.editor.rootContainer()).clientHeight * MAX_HEIGHT_SHARE;
    const maxHeightPx = options.suggestMaxHeight ?? Math.min(MAX_HEIGHT_PX, roomPx);
    getPopupContentBox(this.popup)?.style.setProperty("max-height", `${maxHeightPx}px`);
    this.setContent(root);
    // Scrolling to a row of a popup that still has its old place would scroll the page.
    this.popup.popperInstance?.forceUpdate();
    const mayBeText = options.mayBeText && !options.keyword;
    this.rows.replace(rows, ({ suggestData: { disabled, aside } }) => !disabled && !aside && !mayBeText);
  }

  private setContent(content: HTMLElement): void {
    this.content = content;
    this.popup.setContent(content);
  }

  private getReferenceRect(): DOMRect {
    const { block, box } = this.request;
    // A box gets a new element when its data changes.
    const element = box && (this.editor.getBoxById(box.id) ?? box);
    const rect = element ? getBoxRect(element) : getRangeRect(this.editor.getSelectionDetail().range);
    return rect && (rect.x || rect.y || rect.width || rect.height) ? rect : block.getBoundingClientRect();
  }

  private placeFlag({ top, left, height }: DOMRect): void {
    const frame = this.request.block.getBoundingClientRect();
    const px = (length: number) => `${length / this.editor.getCurrentScale()}px`;
    Object.assign(this.flag.style, { top: px(top - frame.top), left: px(left - frame.left), height: px(height) });
  }

  private getProps(): PopupProps {
    const { options, parentEditor } = this.editor;
    const { customSuggest, customSuggestTheme = "" } = this.request.options;
    const overflow = options.popover ?? {};
    const fallbacks = options.isMobile && !isConfined(overflow) ? MOBILE_FALLBACKS : undefined;
    return {
      theme: `${customSuggest ? "editor-custom-suggest" : "editor-auto-suggest"} ${customSuggestTheme}`.trim(),
      placement: options.isMobile ? "top-start" : "bottom-start",
      trigger: "manual",
      interactive: true,
      arrow: false,
      animation: false,
      maxWidth: "none",
      hideOnClick: false,
      zIndex: options.zIndex?.autoSuggest ?? DEFAULT_Z_INDEX,
      appendTo: () => fixContainerForFullscreen(parentEditor?.editorElement ?? document.body),
      // Beside a comment are the note's tools, which would lie over it.
      popperOptions: getFlipOptions(overflow, fallbacks, Boolean(parentEditor)),
    };
  }
}
