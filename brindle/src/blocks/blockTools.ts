import { assert } from "../../../commons/index.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { createElement } from "../utils/dom.ts";
import { findBlockTool, getBlockContent, getBlockToolsContainer } from "./blockElement.ts";
import { getNextBlock } from "./container/navigation.ts";

/** The layer of a block's tools that follows the horizontal scrolling of its content. */
export function getSlidingTool(block: HTMLElement, scrolled = getBlockContent(block)): HTMLElement {
  const existing = findBlockTool(block, EDITOR_CLASS.SLIDING_TOOLS);
  if (existing) return existing;
  const viewWindow = createElement("div", [EDITOR_CLASS.SLIDING_TOOLS_CONTAINER], getBlockToolsContainer(block, true));
  const tools = createElement("div", [EDITOR_CLASS.SLIDING_TOOLS], viewWindow);
  const follow = () => {
    tools.style.transform = `translateX(${-scrolled.scrollLeft}px)`;
  };
  scrolled.addEventListener("scroll", follow);
  follow();
  return tools;
}

export function getSlidingToolContainer(element: Element): HTMLElement {
  const viewWindow = element.closest<HTMLElement>(`.${EDITOR_CLASS.SLIDING_TOOLS_CONTAINER}`);
  assert(viewWindow, "the element is no sliding tool");
  return viewWindow;
}

/** The line that marks a drop position, halfway between the block and the next. */
export function getBlockPositionMarkingLine(block: HTMLElement): HTMLElement {
  const existing = findBlockTool(block, EDITOR_CLASS.BLOCK_POSITION_MARKING_LINE);
  if (existing) return existing;
  const line = createElement("div", [EDITOR_CLASS.BLOCK_POSITION_MARKING_LINE]);
  const next = getNextBlock(block);
  if (next) {
    const gap =
      getBlockContent(next).getBoundingClientRect().top - getBlockContent(block).getBoundingClientRect().bottom;
    line.style.transform = `translateY(${gap / 2}px)`;
  }
  return getBlockToolsContainer(block, true).appendChild(line);
}
