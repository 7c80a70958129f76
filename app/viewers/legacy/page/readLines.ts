const BLOCK = /^(p|div|li|h[1-6]|pre|blockquote|tr|table|[uod]l|d[dt]|section|article|hr)$/;

/**
 * The text of an element, a line for each block, whether it is shown or not.
 * @param writePicture What stands for a picture.
 */
export function readLines(root: Element, writePicture: (picture: HTMLImageElement) => string = () => ""): string {
  const parts: string[] = [];
  const isLineStart = () => parts.at(-1)?.endsWith("\n") ?? true;
  const add = (text: string) => text && parts.push(text);
  const walk = (node: Node, keepsSpace: boolean): void => {
    if (node instanceof Text) {
      const text = keepsSpace ? node.data : node.data.replace(/\s*\n\s*/g, " ");
      return void add(text === " " && text !== node.data && isLineStart() ? "" : text.replaceAll("\u00a0", " "));
    }
    if (!(node instanceof Element) || node.localName === "style") return;
    if (node instanceof HTMLImageElement) return void add(writePicture(node));
    if (node.localName === "br") return void add("\n");
    const isBlock = BLOCK.test(node.localName);
    if (isBlock && !isLineStart()) add("\n");
    for (const child of node.childNodes) walk(child, keepsSpace || node.localName === "pre");
    if (isBlock && !isLineStart()) add("\n");
    if (node instanceof HTMLTableCellElement && node.nextElementSibling) add("\t");
  };
  walk(root, false);
  return parts.join("").replace(/\n$/, "");
}

/** The text of a Markdown note that is stored as a page. */
export function readMarkdown(body: Element): string {
  return readLines(body, (picture) => `![${picture.alt}](${picture.getAttribute("src") ?? ""})`);
}
