// The note, or its selection, in forms that other programs read.
import { doc2markdown, fragmentToHtml, htmlToFragment } from "../../../commons/index.ts";
import { storedToBlockData } from "../blocks/blockData.ts";
import { settleDirection, toHtml, toMarkdown as blockToMarkdown } from "../blocks/blockHooks.ts";
import { getTextElement, isEmbedBlock, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getBlockTextLength } from "../blocks/blockText.ts";
import { withFoldedSection } from "../blocks/HeadingBlock.ts";
import { type BlockSelection, hasBlocks } from "../blocks/selection/SelectionDetail.ts";
import { FILL_CHAR } from "../constant/characters.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { filterForTextToHtml } from "../utils/dom.ts";
import type { Editor } from "./Editor.ts";
import { convertFragmentClass } from "./html.ts";

/** Stand in place of a picture that failed to load, or that nobody has chosen yet. */
const NO_PICTURE = ".editor-image-error, .image-empty-container";
const NOT_CONTENT = `.${EDITOR_CLASS.BLOCK_TOOLS}, .editor-code-config, .fake-caret, ${NO_PICTURE}`;

export function toMarkdown(editor: Editor, options: { keepImageSize?: boolean; keepComments?: boolean } = {}): string {
  return doc2markdown(editor.data(), {
    ...options,
    buildResourceUrl: (source) => editor.buildResourceUrl(source),
    customConverter: (doc, key, index, block, all) => blockToMarkdown(doc, key, index, storedToBlockData(block), all),
  });
}

/** A fragment with inline styles; "" when nothing is selected. */
export function selectionToHtml(editor: Editor): string {
  const fragment = copySelectedMarkup(editor);
  for (const extra of fragment.querySelectorAll(NOT_CONTENT)) extra.remove();
  for (const element of fragment.querySelectorAll("[contenteditable]")) element.removeAttribute("contenteditable");
  keepSpaces(fragment);
  convertFragmentClass(fragment);
  return fragmentToHtml(fragment);
}

function copySelectedMarkup(editor: Editor): DocumentFragment {
  const copyWhole = (block: HTMLElement) => htmlToFragment(withFoldedSection(block).map(toHtml).join(""));
  const entire = editor.getEntireSelectedBlock();
  if (entire && editor.isInEditor(entire)) return copyWhole(entire);
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail)) return htmlToFragment(editor.getAgentSelector().selectionToHtml());

  const { startBlock, startOffset, endOffset, collapsed } = detail;
  if (startBlock !== detail.endBlock) return copyRange(detail);
  const source = editor.getFocusedImage()?.dataset.src;
  if (source) {
    const fragment = htmlToFragment("<img>");
    fragment.firstElementChild?.setAttribute("src", editor.buildResourceUrl(source, null, { withToken: true }));
    return fragment;
  }
  const isWhole = !collapsed && startOffset === 0 && (endOffset === -1 || endOffset === getBlockTextLength(startBlock));
  return isWhole || isEmbedBlock(startBlock) ? copyWhole(startBlock) : copyRange(detail);
}

function copyRange({ range, startBlock, collapsed }: BlockSelection): DocumentFragment {
  const fragment = htmlToFragment("");
  if (collapsed) return fragment;
  fragment.append(range.cloneContents());
  for (const line of fragment.querySelectorAll<HTMLElement>("[dir]")) settleDirection(line);
  // A range inside one run holds bare text, and one over cells bare rows. What they need is around them.
  const text = isTextTypeBlock(startBlock) ? getTextElement(startBlock) : null;
  const isNeeded = (node: Node) => /^(TABLE|TBODY|TR)$/.test(node.nodeName) || (node !== text && text?.contains(node));
  let around: Node | null = range.commonAncestorContainer;
  for (; around && isNeeded(around); around = around.parentNode) {
    if (!(around instanceof Element)) continue;
    const wrapper = fragment.ownerDocument.importNode(around);
    wrapper.append(...fragment.childNodes);
    fragment.append(wrapper);
  }
  return fragment;
}

/** Only our own style sheet keeps spaces from collapsing. */
function keepSpaces(fragment: DocumentFragment): void {
  const walker = fragment.ownerDocument.createTreeWalker(fragment, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node instanceof Text; node = walker.nextNode()) {
    const first = !node.previousSibling && !node.parentElement?.previousSibling;
    node.data = filterForTextToHtml(node.data.replaceAll(FILL_CHAR, ""), { first });
  }
}
