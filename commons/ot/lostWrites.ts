import { isEqual } from "es-toolkit";
import { type as json1, type JSONOp, type JSONOpComponent, type WriteCursor } from "ot-json1";

/** Visits what an operation does to the fields of blocks. `block` tells the block by its place before the operation. */
function visitFields(
  op: JSONOp,
  removed: ReadonlyMap<string, readonly number[]>,
  writer: WriteCursor | null,
  visit: (component: JSONOpComponent, block: string, field: string) => void,
): void {
  const reader = json1.readCursor(op);
  let container = "";
  let [inserted, passed, newest] = [0, 0, -1];
  reader.traverse(writer, (component) => {
    const [key, index, field, ...rest] = reader.getPath();
    if (typeof key !== "string" || typeof index !== "number" || rest.length > 0) return;
    if (key !== container) [container, inserted, passed, newest] = [key, 0, 0, -1];
    if (field === undefined) {
      if (component.i === undefined) return;
      newest = index;
      inserted++;
    } else if (typeof field === "string" && index !== newest) {
      const gone = removed.get(key) ?? [];
      while ((gone[passed] ?? Infinity) <= index - inserted + passed) passed++;
      visit(component, `${key} ${index - inserted + passed}`, field);
    }
  });
}

/** The blocks that an operation removes, by their containers; nothing when it moves any. */
function findRemoved(op: JSONOp): Map<string, number[]> | undefined {
  const removed = new Map<string, number[]>();
  const reader = json1.readCursor(op);
  let moves = false;
  reader.traverse(null, ({ r, p }) => {
    moves ||= p !== undefined;
    const [key, index, field] = reader.getPath();
    if (r === undefined || typeof key !== "string" || typeof index !== "number" || field !== undefined) return;
    const indexes = removed.get(key);
    if (indexes) indexes.push(index);
    else removed.set(key, [index]);
  });
  return moves ? undefined : removed;
}

/**
 * Where two operations meet, one side loses what it writes into blocks that the other removes, and of two values for one
 * field the right one goes. The library settles this too, but one write after another, and begins anew after each.
 * @returns for each side the removal of the fields that it loses, as they are after its operation.
 */
export function findLostWrites(left: JSONOp, right: JSONOp): { left: JSONOp; right: JSONOp } {
  const [leftRemoved, rightRemoved] = [findRemoved(left), findRemoved(right)];
  if (!leftRemoved || !rightRemoved) return { left: null, right: null };
  const values = new Map<string, unknown>();
  const find = (op: JSONOp, removed: Map<string, number[]>, otherRemoved: Map<string, number[]>, isLeft: boolean) => {
    const gone = new Set([...otherRemoved].flatMap(([key, indexes]) => indexes.map((index) => `${key} ${index}`)));
    const writer = json1.writeCursor();
    visitFields(op, removed, writer, ({ i, e }, block, field) => {
      const name = `${block} ${field}`;
      const isBeaten = !isLeft && i !== undefined && values.has(name) && !isEqual(values.get(name), i);
      if (isBeaten || ((i !== undefined || e !== undefined) && gone.has(block))) writer.write("r", true);
      else if (isLeft && i !== undefined) values.set(name, i);
    });
    return writer.get();
  };
  return { left: find(left, leftRemoved, rightRemoved, true), right: find(right, rightRemoved, leftRemoved, false) };
}
