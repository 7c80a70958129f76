import Delta from "quill-delta";
import { RichTextType, type TextChangeOp, type TextOp } from "../../../commons/index.ts";
import { withoutEmptyRuns } from "../text/textRuns.ts";

/** A change that is not in the history, and the text that it was made to. */
export interface ForeignChange {
  text: readonly TextOp[];
  change: readonly TextChangeOp[];
}

export interface TextPlace {
  text: readonly TextOp[];
  offset: number;
}

/**
 * What one step did to one block's text, kept as the change that takes it back. It follows what others do to that text,
 * so a replay touches none of their letters, not even equal ones.
 */
export class TextChange {
  /** False while the step is undone. */
  applied = true;

  private constructor(
    /** The text on the side of the step where the note is now. */
    private present: TextOp[],
    /** Leads to the other side. */
    private reversal: TextChangeOp[],
  ) {}

  static make(before: readonly TextOp[], change: readonly TextChangeOp[]): TextChange {
    return new TextChange(applyTo(before, change), invert(change, before));
  }

  static between(before: readonly TextOp[], after: readonly TextOp[]): TextChange {
    return TextChange.make(before, RichTextType.diff(before, after));
  }

  /** Whether `next` was made to the very text that this one led to. */
  isFollowedBy(next: TextChange): boolean {
    return isSameText(this.present, next.getOtherSide());
  }

  append(next: TextChange): void {
    this.reversal = RichTextType.compose(next.reversal, this.reversal);
    this.present = next.present;
  }

  /**
   * Takes in a change that somebody made on the present side, and answers it as it reads on the other side. Null when it
   * was made to another text; a replay then has to find it by comparing.
   */
  absorb({ text, change }: ForeignChange): ForeignChange | null {
    if (!isSameText(this.present, text)) return null;
    const farText = this.getOtherSide();
    const carried = RichTextType.transform(change, this.reversal, "right");
    this.reversal = RichTextType.transform(this.reversal, change, "left");
    this.present = applyTo(this.present, change);
    return { text: farText, change: carried };
  }

  /** Goes to the other side, and answers the change that makes the current text follow. */
  replay(current: readonly TextOp[]): TextChangeOp[] {
    this.absorb({ text: this.present, change: RichTextType.diff(this.present, current) });
    const change = this.reversal;
    this.reversal = invert(change, this.present);
    this.present = applyTo(this.present, change);
    this.applied = !this.applied;
    return change;
  }

  /** A place of the present text as it was before the step; null when the step wrote the letter before it. */
  trace({ text, offset }: TextPlace): TextPlace | null {
    let position = 0;
    for (const { retain = 0, delete: written = 0 } of this.reversal) {
      if (offset > position + retain && offset <= position + retain + written) return null;
      position += retain + written;
    }
    return { text: applyTo(text, this.reversal), offset: RichTextType.transformCursor(offset, this.reversal, false) };
  }

  isAt(text: readonly TextOp[]): boolean {
    return isSameText(this.present, text);
  }

  private getOtherSide(): TextOp[] {
    return applyTo(this.present, this.reversal);
  }
}

export function applyTo(text: readonly TextOp[], change: readonly TextChangeOp[]): TextOp[] {
  return RichTextType.apply(text, change) as TextOp[];
}

function invert(change: readonly TextChangeOp[], before: readonly TextOp[]): TextChangeOp[] {
  const base = new Delta(withoutEmptyRuns(before));
  return new Delta(change.filter((op) => op.insert !== "") as Delta["ops"]).invert(base).ops as TextChangeOp[];
}

function isSameText(first: readonly TextOp[], second: readonly TextOp[]): boolean {
  return first === second || RichTextType.diff(first, second).length === 0;
}
