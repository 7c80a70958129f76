// Where the labels of a map go: the root at the left, each branch in a band of its own.
export const COLUMN_GAP_PX = 56;
const ROW_GAP_PX = 10;

export interface SizedNode {
  width: number;
  height: number;
  children: SizedNode[];
}

export interface Point {
  x: number;
  y: number;
}

/** Answers the top left corner of every node, and the size of the whole. */
export function layoutMindmap(root: SizedNode): { corners: Map<SizedNode, Point>; width: number; height: number } {
  const bands = new Map<SizedNode, { own: number; children: number }>();
  const measure = (node: SizedNode): number => {
    const children = node.children.reduce((sum, child) => sum + measure(child) + ROW_GAP_PX, -ROW_GAP_PX);
    const own = Math.max(node.height, children);
    bands.set(node, { own, children });
    return own;
  };
  const height = measure(root);

  const corners = new Map<SizedNode, Point>();
  let width = 0;
  const place = (node: SizedNode, x: number, top: number): number => {
    const { own = 0, children = 0 } = bands.get(node) ?? {};
    corners.set(node, { x, y: top + (own - node.height) / 2 });
    width = Math.max(width, x + node.width);
    let next = top + (own - children) / 2;
    for (const child of node.children) next += place(child, x + node.width + COLUMN_GAP_PX, next) + ROW_GAP_PX;
    return own;
  };
  place(root, 0, 0);
  return { corners, width, height };
}
