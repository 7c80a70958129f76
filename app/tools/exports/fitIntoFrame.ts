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

function fitPage(body: HTMLElement): void {
  if (body.scrollWidth <= body.clientWidth) return;
  for (const { style } of body.querySelectorAll<HTMLElement>("pre, [style*=white-space]")) {
    style.textWrapMode = "wrap";
    style.overflowWrap = "anywhere";
  }
  const { paddingRight, borderRightWidth } = getComputedStyle(body);
  const marginPx = Number.parseFloat(paddingRight) + Number.parseFloat(borderRightWidth);
  shrinkWideBlocks(body, body.getBoundingClientRect().right - marginPx);
}

/**
 * Nobody can scroll a picture or a sheet of paper. In a legacy note long lines are broken, and what is too wide still is
 * made smaller.
 *
 * @returns Whether the frame is as tall as its page, which makes it so a little later.
 */
export function fitIntoFrame({ contentDocument, clientHeight }: HTMLIFrameElement): boolean {
  if (!contentDocument?.body) return true;
  fitPage(contentDocument.body);
  return contentDocument.documentElement.getBoundingClientRect().height <= clientHeight + 1;
}
