import { isEmptyTextBlock } from "../blocks/blockData.ts";
import { getBlockToolsContainer } from "../blocks/blockElement.ts";
import { isComplexBlock, isEmbedBlock, isInComplexBlock } from "../blocks/blockKinds.ts";
import { getParentBlock } from "../blocks/container/navigation.ts";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { t } from "../locale/i18n.ts";
import { setTooltip } from "../ui/tooltipAttributes.ts";
import { createElement } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";

/** The button stands this far beyond the block, and the pointer has to be able to get there. */
const BUTTON_REACH_PX = 28;

function takesButton(block: HTMLElement): boolean {
  if (isEmbedBlock(block) || isComplexBlock(block) || isInComplexBlock(block)) return false;
  return !block.classList.contains("editor-in-mindmap-first") && !isEmptyTextBlock(block);
}

/** Shows beside a block while the pointer is near the right edge of the note, and comments on that whole block. */
export class EditorBlockCommentButton {
  static readonly COMMENT_BUTTON_CLASS_NAME = "block-comment-btn";
  static readonly BUTTON_SHOW_DISTANCE = 100;

  private shown: { block: HTMLElement; button: HTMLElement } | null = null;

  constructor(private readonly editor: Editor) {}

  handleMouseMove(event: MouseEvent): void {
    const { editor, shown } = this;
    if (editor.options.isMobile || editor.blockMenuButton?.isShowMenu()) return;
    const target = event.target instanceof Node ? event.target : null;
    const isOnButton = shown?.button.contains(target) ?? false;
    shown?.block.classList.toggle(EDITOR_CLASS.COMMENT_READY, isOnButton);
    if (isOnButton) return;
    const block = this.findBlock(event, target);
    if (block === shown?.block) return;
    this.hide();
    if (block && takesButton(block)) this.show(block);
  }

  hide(): void {
    this.shown?.block.classList.remove(EDITOR_CLASS.COMMENT_READY);
    this.shown?.button.remove();
    this.shown = null;
  }

  private findBlock({ clientX, clientY, buttons }: MouseEvent, target: Node | null): HTMLElement | null {
    const { editor } = this;
    // Every editor of the page hears every move; only the one under the pointer measures.
    const isOurs = editor.rootElement.contains(target) || (this.shown && target?.contains(editor.rootElement));
    if (!isOurs || buttons || !editor.loaded || !editor.isCommentable() || editor.options.hideComments) return null;
    const { right } = editor.rootContainer().getBoundingClientRect();
    const left = right - EditorBlockCommentButton.BUTTON_SHOW_DISTANCE;
    if (clientX < left || clientX > right + BUTTON_REACH_PX || document.getSelection()?.type === "Range") return null;
    const block = getParentBlock(document.elementFromPoint(left, clientY));
    return editor.isInEditor(block) ? block : null;
  }

  private show(block: HTMLElement): void {
    const classes = [EditorBlockCommentButton.COMMENT_BUTTON_CLASS_NAME];
    const button = createElement("button", classes, getBlockToolsContainer(block, true));
    Object.assign(button, { type: "button", innerHTML: Icons.addCommentIcon, ariaLabel: t("fontType.addComment") });
    setTooltip(button, t("fontType.addComment"));
    button.onmousedown = button.onclick = (event: MouseEvent) => {
      event.preventDefault();
      event.stopPropagation();
      if (event.type !== "click") return;
      this.hide();
      this.editor.executeBlockCommand("comment", block);
    };
    this.shown = { block, button };
  }
}
