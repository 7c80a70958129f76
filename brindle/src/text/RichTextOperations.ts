import Delta, { type Op } from "quill-delta";
import { assert, type TextAttributes, type TextChangeOp } from "../../../commons/index.ts";

/** A change to a rich text: retains, inserts and deletes, in the form that the shared document stores. */
export class RichTextOperations {
  readonly delta: Delta;

  constructor(source: readonly Op[] | RichTextOperations = []) {
    this.delta = new Delta([...(source instanceof RichTextOperations ? source.ops : source)]);
  }

  /** A change is returned itself, not copied. */
  static from(source?: readonly Op[] | RichTextOperations | null): RichTextOperations {
    if (source instanceof RichTextOperations) return source;
    if (source && !Array.isArray(source)) throw new Error(`unknown data type: ${String(source as unknown)}`);
    return new RichTextOperations(source ?? []);
  }

  static createDeleteOp(offset: number, count: number): RichTextOperations {
    assert(count > 0, "nothing to delete");
    return stepAt(offset, { delete: count });
  }

  static createInsertOp(offset: number, text: string): RichTextOperations {
    assert(offset >= 0, "negative offset");
    return text ? stepAt(offset, { insert: text }) : new RichTextOperations();
  }

  static createInsertWithAttributes(offset: number, text: string, attributes: TextAttributes): RichTextOperations {
    return stepAt(offset, { insert: text, attributes });
  }

  static createInsertBoxOp(offset: number, boxData: TextAttributes): RichTextOperations {
    return RichTextOperations.createInsertWithAttributes(offset, " ", boxData);
  }

  get ops(): readonly TextChangeOp[] {
    return this.delta.ops as TextChangeOp[];
  }

  /** A new list; the operations in it are shared. */
  toOps(): TextChangeOp[] {
    return [...this.ops];
  }

  /** Where an offset lies after the change. Text inserted right at it pushes it on unless it `stays`; -1 is the end. */
  transformOffset(offset: number, stays = false): number {
    return offset < 0 ? offset : this.delta.transformPosition(offset, stays);
  }

  /** Where the last step of the change ends in the new text, as the caret does after typing. */
  get endOffset(): number {
    return this.ops.reduce((sum, op) => sum + (op.delete === undefined ? Delta.Op.length(op) : 0), 0);
  }

  /** Where a change that begins with an insert puts it; else 0. */
  get insertOffset(): number {
    const [first, second] = this.ops;
    return second?.insert === undefined ? 0 : skippedBy(first);
  }

  isDeleteOpOnly(): boolean {
    return this.onlyStep()?.delete !== undefined;
  }

  isInsertOpOnly(): boolean {
    return this.onlyStep()?.insert !== undefined;
  }

  isAttributesOnly(): boolean {
    const step = this.onlyStep();
    return step?.attributes !== undefined && (this.ops.length === 2 || step.retain !== undefined);
  }

  /** Where a change of one step begins. */
  getOffset(): number {
    assert(this.ops.length <= 2, "more than one step");
    return (this.ops.length === 2 && skippedBy(this.ops[0])) || 0;
  }

  /** Changes of one step each that, applied in order, do what this one does. */
  splitToSingleOpOps(): RichTextOperations[] {
    if (this.ops.length === 0 || this.onlyStep()) return [this];
    const steps: RichTextOperations[] = [];
    let position = 0;
    for (const op of this.ops) {
      if (!skippedBy(op)) steps.push(stepAt(position, op));
      if (op.delete === undefined) position += Delta.Op.length(op);
    }
    return steps;
  }

  private onlyStep(): Op | undefined {
    const [first, second] = this.ops;
    if (this.ops.length === 1) return first;
    return this.ops.length === 2 && skippedBy(first) ? second : undefined;
  }
}

/** The units that a plain retain passes over; 0 for an operation that changes something. */
function skippedBy(op: Op | undefined): number {
  return typeof op?.retain === "number" && !op.attributes ? op.retain : 0;
}

function stepAt(offset: number, op: Op): RichTextOperations {
  assert(offset >= 0, "negative offset");
  return new RichTextOperations(offset > 0 ? [{ retain: offset }, op] : [op]);
}
