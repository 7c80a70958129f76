import { type DocBlock, type DocData, MAX_LIST_LEVEL } from "../doc/DocData.ts";
import { genId } from "../doc/genId.ts";
import { toPlainText } from "../text/richText.ts";
import { htmlToFragment, isElement, removeAll } from "./fragments.ts";
import { htmlTable2Block, plainFragmentComplexElements } from "./htmlTable.ts";
import { convertParagraph, getListData, type OfficeOptions, processList } from "./officeParagraph.ts";

const INLINE = /^(A|B|STRONG|DEL|I|EM|U|S|SPAN|SUB|SUP|FONT|CODE|BR)$/;
const PARAGRAPH = /^(P|H[1-8]|LI)$/;
/** What a paragraph may hold that becomes a block after it. */
const INNER_BLOCKS = "img, table, ol, ul, p ~ p";

export function isOfficeHtml(html: string): boolean {
  return html.includes('xmlns:o="urn:schemas-microsoft-com:office:office"');
}

/** Each run of text and inline elements becomes a paragraph. White space counts only between two parts of one run. */
function wrapInlineRuns(parent: DocumentFragment | HTMLElement): void {
  let paragraph: HTMLElement | undefined;
  let blanks: Node[] = [];
  for (const node of Array.from(parent.childNodes)) {
    if (isElement(node) && !INLINE.test(node.nodeName)) {
      paragraph = undefined;
      blanks = [];
    } else if (isElement(node) || (node.nodeType === Node.TEXT_NODE && node.textContent?.trim())) {
      paragraph ??= parent.insertBefore(parent.ownerDocument.createElement("p"), node);
      paragraph.append(...blanks.splice(0), node);
    } else if (paragraph) {
      blanks.push(node);
    }
  }
}

function convertImage(image: HTMLImageElement): DocBlock[] {
  const src = image.getAttribute("src");
  if (!src || image.getAttribute("width") === "0" || image.getAttribute("height") === "0") return [];
  const embedData = { src: src.replaceAll("|", "%7C"), width: image.width, height: image.height };
  return [{ id: genId(), type: "embed", embedType: "image", embedData }];
}

/** Office describes paragraphs by styles and marks of its own, so its markup is read directly, not through Markdown. */
class OfficeReader {
  readonly doc: DocData = { blocks: [], meta: {}, comments: {} };

  constructor(private readonly options: OfficeOptions) {}

  readChildren(parent: DocumentFragment | HTMLElement): DocBlock[] {
    wrapInlineRuns(parent);
    return [...parent.childNodes].filter(isElement).flatMap((child) => this.readElement(child));
  }

  private readElement(element: HTMLElement): DocBlock[] {
    const { nodeName } = element;
    if (nodeName === "TABLE") {
      return htmlTable2Block(this.doc, element as HTMLTableElement, (html) => this.readChildren(htmlToFragment(html)));
    }
    if (nodeName === "OL" || nodeName === "UL") return this.readList(element);
    if (nodeName === "IMG") return convertImage(element as HTMLImageElement);
    return PARAGRAPH.test(nodeName) ? this.readParagraph(element) : this.readChildren(element);
  }

  /** The text first, then the pictures, tables and lists that stood in it. */
  private readParagraph(element: HTMLElement, fields: Partial<DocBlock> = {}): DocBlock[] {
    const following: DocBlock[] = [];
    for (let inner; (inner = element.querySelector<HTMLElement>(INNER_BLOCKS)); inner.remove()) {
      following.push(...this.readElement(inner));
    }
    const block = { ...convertParagraph(element, this.options), ...fields };
    return following.length > 0 && toPlainText(block.text ?? []).trim() === "" ? following : [block, ...following];
  }

  private readList(list: HTMLElement): DocBlock[] {
    const ordered = list.nodeName === "OL";
    const groupId = genId();
    let start = ordered ? (list as HTMLOListElement).start : 1;
    let depth = 1;
    for (let outer = list.parentElement?.closest("ol, ul"); outer; outer = outer.parentElement?.closest("ol, ul"))
      depth++;
    return [...list.childNodes].filter(isElement).flatMap((child) => {
      if (child.nodeName !== "LI") return this.readElement(child);
      const level = getListData(child).level ?? Math.min(depth, MAX_LIST_LEVEL);
      start = (child as HTMLLIElement).value || start;
      return this.readParagraph(child, { type: "list", ordered, groupId, start: start++, level });
    });
  }
}

export function officeHtml2Doc(html: string, options: OfficeOptions = {}): DocData {
  const fragment = htmlToFragment(html);
  removeAll(fragment, "style, script, title, xml");
  plainFragmentComplexElements(fragment);
  processList(fragment);
  const reader = new OfficeReader(options);
  reader.doc.blocks = reader.readChildren(fragment);
  return reader.doc;
}
