// Makes the library join operations on many lines in time that grows with their number, not with its square: it would
// look for each line's place from the first one on. Import it before the library is used.
import { type JSONOp, type JSONOpComponent, type JSONOpList, WriteCursor } from "ot-json1";

function copyAll(component: JSONOpComponent, writer: WriteCursor): void {
  for (const [name, value] of Object.entries(component)) writer.write(name as keyof JSONOpComponent, value as never);
}

/** Answers how often to ascend again. */
function merge(writer: WriteCursor, way: JSONOpList, mergeFn: typeof copyAll): void {
  let depth = 0;
  for (const part of way) {
    if (Array.isArray(part)) merge(writer, part, mergeFn);
    else if (typeof part === "object") mergeFn(part as JSONOpComponent, writer);
    else {
      writer.descend(part);
      depth++;
    }
  }
  while (depth-- > 0) writer.ascend();
}

WriteCursor.prototype.mergeTree = function (op: JSONOp, mergeFn = copyAll) {
  if (!op) return;
  const [last, depth] = [this.lcIdx, this.parents.length];
  merge(this, op as JSONOpList, mergeFn);
  // What is written next may stand before all this.
  this.lcIdx = this.parents.length === depth ? last : -1;
};
