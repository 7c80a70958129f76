/** The line box of an inline element whose centre is nearest to the point; of equally near ones the later. */
export function getNearestClientRect(element: Element, point: { x: number; y: number }): DOMRect {
  const distance = (rect: DOMRect) => Math.hypot(rect.x + rect.width / 2 - point.x, rect.y + rect.height / 2 - point.y);
  let nearest: DOMRect | undefined;
  for (const rect of element.getClientRects()) {
    if (!nearest || distance(rect) <= distance(nearest)) nearest = rect;
  }
  if (nearest) return nearest;
  console.warn("failed to get element client rects, elem is removed?", element);
  return element.getBoundingClientRect();
}
