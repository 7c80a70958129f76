// Folding a heading's section away. Its children are the blocks up to the next heading of the same or a higher rank.
import type { Editor } from "../editor/Editor.ts";
import { getEditor } from "../editor/registry.ts";
import type { InsertBlockOptions } from "../interface/editOptions.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { t } from "../locale/i18n.ts";
import { addClass, createElement, hasClass } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";
import { findBlockTool, getBlockToolsContainer, isBlockHover } from "./blockElement.ts";
import { getBlockHeading, getBlockHeadingSafe, isHeadingBlock } from "./blockFields.ts";
import { getNextBlock, getParentContainer, getPreviousBlock, layOutAnew } from "./container/navigation.ts";

export const HEADING_COLLAPSED_CLASS = "heading-collapsed";
const COLLAPSED_CHILD_CLASS = "heading-collapsed-child";
const BUTTON_CLASS = "editor-heading-expand-button";

export function isCollapsed(heading: HTMLElement): boolean {
  return hasClass(heading, HEADING_COLLAPSED_CLASS);
}

export function isExpanded(heading: HTMLElement): boolean {
  return !isCollapsed(heading);
}

export function isCollapsedChild(block: HTMLElement): boolean {
  return hasClass(block, COLLAPSED_CHILD_CLASS);
}

export function getHeadingChildren(heading: HTMLElement): HTMLElement[] {
  const level = getBlockHeading(heading);
  const children: HTMLElement[] = [];
  for (
    let block = getNextBlock(heading);
    block && (getBlockHeadingSafe(block) ?? Infinity) > level;
    block = getNextBlock(block)
  ) {
    children.push(block);
  }
  return children;
}

/** The block and, when it is a folded heading, the blocks that it hides. */
export function withFoldedSection(block: HTMLElement): HTMLElement[] {
  return isHeadingBlock(block) && isCollapsed(block) ? [block, ...getHeadingChildren(block)] : [block];
}

/** The first block after the heading's section. */
export function getNextNoneChildBlock(heading: HTMLElement): HTMLElement | null {
  return getNextBlock(getHeadingChildren(heading).at(-1) ?? heading);
}

function showFolded(heading: HTMLElement, folded: boolean): void {
  const children = getHeadingChildren(heading);
  for (const child of children) child.classList.toggle(COLLAPSED_CHILD_CLASS, folded);
  layOutAnew(getParentContainer(heading), children);
  heading.classList.toggle(HEADING_COLLAPSED_CLASS, folded);
  if (!folded) for (const inner of children.filter(isCollapsed)) showFolded(inner, true);
  initExpandButton(getEditor(heading), heading);
}

/** Somebody who may not change the heading folds it for themselves only. */
function storeFolded(heading: HTMLElement, folded: boolean, fromUndo = false): void {
  const editor = getEditor(heading);
  if (!editor.isBlockWritable(heading)) return;

  editor.updateBlockData(heading, { headingCollapsed: folded }, { fromUndo, updateBlock: false, partial: true });
}

export function collapseHeadingBlock(heading: HTMLElement, submit = true): void {
  const editor = getEditor(heading);
  const { startBlock, endBlock } = editor.getSelectionDetail();
  showFolded(heading, true);
  // Restoring the folds of a loaded note must not take the caret from elsewhere.
  const caretHidden = [startBlock, endBlock].some((block) => block?.closest(`.${COLLAPSED_CHILD_CLASS}`));
  if (caretHidden || (submit && startBlock !== heading)) editor.selectBlock(heading, 0, 0);
  if (submit) storeFolded(heading, true);
}

export function expandHeadingBlock(heading: HTMLElement, submit = true): void {
  showFolded(heading, false);
  if (submit) storeFolded(heading, false);
}

/** The folded heading that is on show for the element that it hides. */
export function getFoldingHeading(element: HTMLElement): HTMLElement | null {
  let block = element.closest<HTMLElement>(`.${COLLAPSED_CHILD_CLASS}`);
  while (block && isCollapsedChild(block)) block = getPreviousBlock(block);
  return block && isCollapsed(block) ? block : null;
}

/** Unfolds the sections that hide the block. */
export function revealBlock(block: HTMLElement, submit = true): void {
  for (let heading = getFoldingHeading(block); heading; heading = getFoldingHeading(block))
    expandHeadingBlock(heading, submit);
}

/** Call before a block leaves the page: without their heading, its hidden children could never be shown again. */
export function releaseFoldedBlocks(block: HTMLElement): void {
  if (isCollapsed(block) && !isCollapsedChild(block)) showFolded(block, false);
}

/** A heading arrives expanded: folded, it would swallow whatever happens to follow it. */
export function handleHeadingInserted(block: HTMLElement, options: InsertBlockOptions): void {
  if (!isCollapsed(block)) return;
  showFolded(block, false);
  if (options.localAction || options.fromUndo) storeFolded(block, false, options.fromUndo);
}

/** Hides a block that another user put into a folded section. */
export function foldIntoSection(block: HTMLElement): void {
  let heading = getPreviousBlock(block);
  while (heading && isCollapsedChild(heading)) heading = getPreviousBlock(heading);
  if (heading && isCollapsed(heading) && (getBlockHeadingSafe(block) ?? Infinity) > getBlockHeading(heading)) {
    addClass(block, COLLAPSED_CHILD_CLASS);
  }
}

function createExpandButton(heading: HTMLElement): HTMLElement {
  const classes = [EDITOR_CLASS.BLOCK_MENU_BUTTON, BUTTON_CLASS, EDITOR_CLASS.TOOLTIP];
  const button = createElement("div", classes, getBlockToolsContainer(heading, true));
  button.role = "button";
  button.addEventListener("mousedown", (event) => event.preventDefault());
  button.addEventListener("click", () => (isCollapsed(heading) ? expandHeadingBlock : collapseHeadingBlock)(heading));
  return button;
}

/** Brings a heading's fold button up to date. It shows under the pointer, while folded, and always on a phone. */
export function initExpandButton(editor: Editor, block: HTMLElement): void {
  if (editor.options.hideBlockMenuButton || !isHeadingBlock(block)) return;
  const folded = isCollapsed(block);
  const existing = findBlockTool(block, BUTTON_CLASS);
  if (!folded && !isBlockHover(block) && !editor.options.isMobile) {
    existing?.style.setProperty("display", "none");
    return;
  }
  const button = existing ?? createExpandButton(block);
  button.classList.toggle("collapsed", folded);
  button.classList.toggle("expanded", !folded);
  button.innerHTML = folded ? Icons.collapsedIcon : Icons.expandedIcon;
  button.ariaLabel = button.dataset.tooltip = t(folded ? "heading.expand" : "heading.collapse");
  button.style.display = "";
}

export function removeExpandButton(block: HTMLElement): void {
  findBlockTool(block, BUTTON_CLASS)?.remove();
}
