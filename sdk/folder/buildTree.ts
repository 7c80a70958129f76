interface TreeNode<Node> {
  name: string;
  noteCount: number;
  children?: Node[];
}

interface TreeShape<Node> {
  id: (node: Node) => string;
  parentId: (node: Node) => string;
  position: (node: Node) => number;
}

const collator = new Intl.Collator();

/** More than anybody makes. Others may write thousands, with which no page would open any more. */
export const MAX_LEVELS = 100;

/**
 * Links folders or tags to the tree below `rootId`, in place: fills `children`, sorted by position and then by name,
 * and raises each `noteCount` by those of the descendants. What lies deeper than `MAX_LEVELS` is left out.
 */
export function buildTree<Node extends TreeNode<Node>>(nodes: Node[], rootId: string, shape: TreeShape<Node>): Node[] {
  const levels = new Map<string, Node[]>();
  for (const node of nodes) {
    // Another client may have made a tag that passes for the root, and would lie below itself.
    if (shape.id(node) === rootId) continue;
    const level = levels.get(shape.parentId(node));
    if (level) level.push(node);
    else levels.set(shape.parentId(node), [node]);
  }

  const buildLevel = (parentId: string, depth: number): Node[] => {
    const level = (depth <= MAX_LEVELS && levels.get(parentId)) || [];
    for (const node of level) {
      node.children = buildLevel(shape.id(node), depth + 1);
      for (const child of node.children) node.noteCount += child.noteCount;
    }
    return level.sort((a, b) => shape.position(a) - shape.position(b) || collator.compare(a.name, b.name));
  };
  return buildLevel(rootId, 1);
}
