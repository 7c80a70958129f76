// Where things are, for the tools that lie over a table. All lengths are in px as the page lays them out, before the
// scale that a host may put on the whole editor.
import { getEditor } from "../../editor/registry.ts";
import { getSlidingTool } from "../blockTools.ts";

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** The element's box, from the top left corner of `origin`. */
export function measure(element: Element, origin: HTMLElement): Box {
  const scale = getEditor(origin).getCurrentScale();
  const [rect, from] = [element.getBoundingClientRect(), origin.getBoundingClientRect()];
  const [left, top] = [(rect.left - from.left) / scale, (rect.top - from.top) / scale];
  return { left, top, width: rect.width / scale, height: rect.height / scale };
}

export function place(element: HTMLElement, box: Partial<Box & { right: number }>): void {
  for (const [name, value] of Object.entries(box)) element.style.setProperty(name, `${value}px`);
}

/** The tool of that class in the layer that scrolls with the table; `create` makes it on first use. */
export function getSlidingElement(
  block: HTMLElement,
  className: string,
  create?: (tool: HTMLElement) => void,
): HTMLElement {
  const layer = getSlidingTool(block);
  const found = layer.querySelector<HTMLElement>(`.${className}`);
  if (found) return found;
  const tool = layer.appendChild(Object.assign(document.createElement("div"), { className }));
  create?.(tool);
  return tool;
}
