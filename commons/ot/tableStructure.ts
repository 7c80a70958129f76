import { type as json1, type JSONOp, type JSONOpComponent, type Path } from "ot-json1";

const GRID_FIELDS = new Set(["rows", "cols", "children"]);
const SPAN_FIELD = /_(col|row)Span$/;

/** Fields of a table block that only make a valid grid together. */
export function isGridField(field: string): boolean {
  return GRID_FIELDS.has(field) || SPAN_FIELD.test(field);
}

/** The grid fields and the column widths, whose number has to follow the grid. */
export function isStructureField(field: string): boolean {
  return field === "colsWidth" || isGridField(field);
}

/** What one operation does to the structure of one table. */
interface StructureWrite {
  /** Where the block stands after the operation. */
  path: Path;
  /** The structure fields that get a value. */
  fields: string[];
}

/** The structure writes of an operation, by the block's path before the operation. */
function findStructureWrites(op: JSONOp): Map<string, StructureWrite> {
  const replacedIn: Path[] = [];
  const insertedIn = new Map<string, string[]>();
  const cursor = json1.readCursor(op);
  cursor.traverse(null, (component: JSONOpComponent) => {
    const path = cursor.getPath();
    const field = path.at(-1);
    if (typeof field !== "string" || typeof path.at(-2) !== "number" || !isStructureField(field)) return;
    const block = path.slice(0, -1);
    // Removals are addressed in the document before the operation, inserts in the one after it.
    if (component.r !== undefined) replacedIn.push(block);
    if (component.i !== undefined) insertedIn.set(block.join(), [...(insertedIn.get(block.join()) ?? []), field]);
  });

  const writes = new Map<string, StructureWrite>();
  for (const before of replacedIn) {
    if (writes.has(before.join())) continue;
    const path = json1.transformPosition(before, op);
    const fields = path && insertedIn.get(path.join());
    if (path && fields) writes.set(before.join(), { path, fields });
  }
  return writes;
}

function takeBack(loser: StructureWrite, winner: StructureWrite): JSONOp {
  const writer = json1.writeCursor();
  for (const field of loser.fields.toSorted()) {
    if (SPAN_FIELD.test(field) || winner.fields.includes(field)) writer.writeAtPath([...loser.path, field], "r", true);
  }
  return writer.get();
}

/**
 * Where both operations change the structure of one table, one of them has to give way altogether. Returns for each
 * side the operation that, applied after it, takes back the values it loses. A new grid beats a mere change of
 * widths; of two new grids the left one wins. This relies on a change of the grid naming all structure fields, as
 * `updateBlockOp` does.
 */
export function settleTableStructures(left: JSONOp, right: JSONOp): { left: JSONOp; right: JSONOp } {
  const settled: { left: JSONOp; right: JSONOp } = { left: null, right: null };
  const leftWrites = findStructureWrites(left);
  if (leftWrites.size === 0) return settled;
  for (const [block, rightWrite] of findStructureWrites(right)) {
    const leftWrite = leftWrites.get(block);
    if (!leftWrite) continue;
    if (leftWrite.fields.includes("children")) {
      settled.right = json1.compose(settled.right, takeBack(rightWrite, leftWrite));
    } else if (rightWrite.fields.includes("children")) {
      settled.left = json1.compose(settled.left, takeBack(leftWrite, rightWrite));
    }
  }
  return settled;
}
