import type { EmbedClass } from "../../blocks/EmbedClass.ts";
import { revealBlock } from "../../blocks/HeadingBlock.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { TocEntry } from "../../editor/toc.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { t } from "../../locale/i18n.ts";
import { createElement } from "../../utils/dom.ts";

const CONTAINER_CLASS = "editor-auto-toc-container";

function findLink({ target }: MouseEvent): HTMLElement | null {
  return target instanceof Element ? target.closest(`.${EDITOR_CLASS.TOC_LINK}`) : null;
}

function createList(entries: TocEntry[]): HTMLElement {
  const list = createElement("ol");
  for (const { blockId, text, children } of entries) {
    const item = createElement("li", null, list);
    Object.assign(createElement("a", [EDITOR_CLASS.TOC_LINK], item), { href: `#${blockId}`, textContent: text });
    if (children.length > 0) item.append(createList(children));
  }
  return list;
}

function fillAll(editor: Editor, readToc: () => TocEntry[]): void {
  for (const element of editor.rootContainer().querySelectorAll(`.${CONTAINER_CLASS}[data-embed-type]`)) {
    const toc = readToc();
    const list = createList(toc.length === 1 && toc[0]?.title ? toc[0].children : toc);
    if (list.childElementCount === 0) element.replaceChildren();
    else if (!list.isEqualNode(element.firstChild)) element.replaceChildren(list);
  }
}

function followLink(editor: Editor, event: MouseEvent): void {
  const link = findLink(event);
  if (!link) return;
  const heading = editor.getBlockById(link.getAttribute("href")?.slice(1) ?? "");
  if (heading) {
    revealBlock(heading);
    if (editor.isHeadingBlockCollapsed(heading)) editor.expandHeadingBlock(heading);
    editor.settleHeights();
    editor.callbacks.onClickTocItem?.(editor, event, heading, link);
    if (!event.defaultPrevented) heading.scrollIntoView({ block: "start" });
  }
  // The browser would change the page's address, and go to the first view that shows this note.
  event.preventDefault();
}

/** The note's headings as links. It has no data, and follows the editor's own outline. */
export const tableOfContents: EmbedClass = {
  createElement(editor) {
    const element = createElement("div", [CONTAINER_CLASS]);
    element.dataset.emptyText = t("blocks.toc");
    element.addEventListener("click", (event) => followLink(editor, event));
    editor.events.off("tocChange", fillAll);
    editor.events.on("tocChange", fillAll);
    // A load ends with an update of its own.
    if (editor.loaded) editor.later(editor.updateToc);
    return element;
  },
  saveData: () => ({}),
  updateData: () => {},
  handleEmbedMouseDown(_block, _element, event) {
    if (findLink(event)) event.preventDefault();
    return event.defaultPrevented;
  },
  handleEmbedClicked: (_block, _element, event) => findLink(event) !== null,
};
