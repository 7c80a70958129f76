import { type as json1, type JSONOp, type JSONOpComponent, type JSONOpList, type Path } from "ot-json1";
import { mergeTables, type TableFields } from "../doc/mergeTables.ts";
import { hashesOf } from "../support/hashOf.ts";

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

type Fields = Record<string, unknown>;

/** What one operation does to the structure of one table. */
interface StructureWrite {
  /** Where the block stands before and after the operation. */
  from: Path;
  to: Path;
  /** What it removes. The value is `true` where an older client didn't say what was there. */
  removed: Fields;
  written: Fields;
}

/** By the block's path before the operation. */
function findStructureWrites(op: JSONOp): Map<string, StructureWrite> {
  const removedFrom = new Map<string, { from: Path; removed: Fields }>();
  const writtenTo = new Map<string, Fields>();
  const cursor = json1.readCursor(op);
  cursor.traverse(null, (component: JSONOpComponent) => {
    const path = cursor.getPath();
    const field = path.at(-1);
    if (typeof field !== "string" || typeof path.at(-2) !== "number" || !isStructureField(field)) return;
    const block = path.slice(0, -1);
    const key = block.join();
    // Removals are addressed in the document before the operation, inserts in the one after it.
    if (component.r !== undefined)
      removedFrom.set(key, { from: block, removed: { ...removedFrom.get(key)?.removed, [field]: component.r } });
    if (component.i !== undefined) writtenTo.set(key, { ...writtenTo.get(key), [field]: component.i });
  });

  const writes = new Map<string, StructureWrite>();
  for (const [key, { from, removed }] of removedFrom) {
    const to = json1.transformPosition(from, op);
    const written = to && writtenTo.get(to.join());
    if (to && written) writes.set(key, { from, to, removed, written });
  }
  return writes;
}

/** The table's structure before the operation, as far as this one tells. */
function readStored({ removed }: StructureWrite): TableFields | null {
  return "children" in removed && Object.values(removed).every((value) => value !== true)
    ? (removed as TableFields)
    : null;
}

/** As one operation: composing one for each cell takes time with the square of their number. */
function createCellsOp(ids: readonly string[]): JSONOp {
  const cells = ids.toSorted().map((id): JSONOpList => [id, { i: [{ id: `${id}t`, type: "text", text: [] }] }]);
  return cells.length > 1 ? cells : (cells[0] ?? null);
}

/** Turns the structure that the operation leaves into another. */
function rewriteOp(path: Path, present: Fields, wanted: Fields): JSONOp {
  const writer = json1.writeCursor();
  for (const field of Object.keys({ ...present, ...wanted }).toSorted()) {
    if (present[field] !== undefined) writer.writeAtPath([...path, field], "r", present[field]);
    if (wanted[field] !== undefined) writer.writeAtPath([...path, field], "i", wanted[field]);
  }
  return writer.get();
}

/**
 * Where both operations change the structure of one table, neither is dropped: returns for each side the operation that,
 * applied after it, leads to the one table that holds the work of both. A change of the grid names all structure fields
 * and what they held, as `updateBlockOp` does, and so does the result.
 */
export function settleTableStructures(left: JSONOp, right: JSONOp): { left: JSONOp; right: JSONOp } {
  const settled: { left: JSONOp; right: JSONOp } = { left: null, right: null };
  const leftWrites = findStructureWrites(left);
  if (leftWrites.size === 0) return settled;
  for (const [block, rightWrite] of findStructureWrites(right)) {
    const leftWrite = leftWrites.get(block);
    if (!leftWrite) continue;
    const stored = readStored(leftWrite) ?? readStored(rightWrite);
    const known: Fields = { ...leftWrite.removed, ...rightWrite.removed, ...stored };
    const after = ({ removed, written }: StructureWrite): Fields => {
      const untouched = Object.entries(known).filter(([field]) => !(field in removed));
      return { ...Object.fromEntries(untouched), ...written };
    };
    const [leftFields, rightFields] = [after(leftWrite), after(rightWrite)];

    const newCells: string[] = [];
    // Both sides must come to the same ids, and no other merge may, not even one of the same two shapes: its cells exist.
    const hash = hashesOf([left, right, block]);
    const createCell = () => {
      const id = `_${hash(newCells.length)}`;
      newCells.push(id);
      return id;
    };
    const merged = mergeTables(stored, leftFields as TableFields, rightFields as TableFields, createCell);
    const isLeftKept = "children" in leftWrite.written || !("children" in rightWrite.written);
    const wanted = merged ?? (isLeftKept ? leftFields : rightFields);
    for (const [side, write, present] of [
      ["left", leftWrite, leftFields],
      ["right", rightWrite, rightFields],
    ] as const) {
      const reshaping = json1.compose(rewriteOp(write.to, present, wanted), createCellsOp(newCells));
      settled[side] = json1.compose(settled[side], reshaping);
    }
  }
  return settled;
}

/** Transforming forgets what a removed field held. This says it again for the tables that `other` leaves alone. */
export function restateStructures(op: JSONOp, other: JSONOp): JSONOp {
  const writes = findStructureWrites(op);
  if (writes.size === 0) return null;
  const otherWrites = findStructureWrites(other);
  let restated: JSONOp = null;
  for (const [block, { from, removed }] of writes) {
    const path = otherWrites.has(block) ? null : json1.transformPosition(from, other);
    const isLeft = (field: string) => json1.transformPosition([...from, field], other) !== null;
    const known = Object.fromEntries(
      Object.entries(removed).filter(([field, value]) => value !== true && isLeft(field)),
    );
    if (path) restated = json1.compose(restated, rewriteOp(path, known, known));
  }
  return restated;
}
