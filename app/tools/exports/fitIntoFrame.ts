/** Makes narrower, and if need be smaller, what reaches beyond the edge, and nothing around it. */
function shrinkWideBlocks(parent: HTMLElement, edgePx: number): void {
  const range = parent.ownerDocument.createRange();
  for (const block of parent.querySelectorAll<HTMLElement>(":scope > *")) {
    const box = block.getBoundingClientRect();
    const room = edgePx - box.left;
    // A text may be longer than its block is wide.
    range.selectNode(block);
    const measure = () => range.getBoundingClientRect().right - box.left;
    if (room <= 0 || measure() <= room + 1 || getComputedStyle(block).display.startsWith("inline")) continue;
    block.style.maxWidth = "100%";
    if (block.getBoundingClientRect().width <= room + 1) shrinkWideBlocks(block, edgePx);
    const width = measure();
    if (width > room + 1) block.style.zoom = String((Number(block.style.zoom || 1) * room) / width);
  }
}

/** Shows all of what scrolls by itself, as tables and code do on many web pages. */
function openScrollers(body: HTMLElement): void {
  for (const each of body.querySelectorAll<HTMLElement>("*")) {
    if (each.scrollWidth <= each.clientWidth && each.scrollHeight <= each.clientHeight) continue;
    if (!/auto|scroll/.test(getComputedStyle(each).overflow)) continue;
    Object.assign(each.style, { overflow: "visible", height: "auto", maxHeight: "none" });
  }
}

function fitPage(body: HTMLElement): void {
  openScrollers(body);
  if (body.scrollWidth <= body.clientWidth) return;
  for (const { style } of body.querySelectorAll<HTMLElement>("pre, [style*=white-space]")) {
    style.textWrapMode = "wrap";
    style.overflowWrap = "break-word";
  }
  const { paddingRight, borderRightWidth } = getComputedStyle(body);
  const marginPx = Number.parseFloat(paddingRight) + Number.parseFloat(borderRightWidth);
  shrinkWideBlocks(body, body.getBoundingClientRect().right - marginPx);
  // A fraction of a pixel may be left.
  body.style.scrollbarWidth = "none";
}

/**
 * Nobody can scroll a picture or a sheet of paper. In a legacy note long lines are broken, and what is too wide still is
 * made smaller.
 *
 * @returns Whether the frame is as tall as its page, which makes it so a little later.
 */
export function fitIntoFrame({ contentDocument, clientHeight }: HTMLIFrameElement): boolean {
  if (!contentDocument?.body) return true;
  const { body, documentElement } = contentDocument;
  // Without a doctype both are at least as tall as the frame, which could then only grow.
  for (const { style } of [body, documentElement]) style.setProperty("height", "fit-content", "important");
  // Older Markdown notes are shown rendered, in their body's place.
  fitPage(contentDocument.querySelector<HTMLElement>("html > .orv-stand-in") ?? body);
  return Math.abs(documentElement.getBoundingClientRect().height - clientHeight) <= 1;
}
