// Where the cards of the panel stand. All lengths are px from the top of the column.

const CARD_GAP = 20;
const BADGE_GAP = 4;

interface GroupBox {
  /** Undefined when the thread has no anchor on show. */
  anchorTop: number | undefined;
  /** Undefined before the first layout. */
  top: number | undefined;
  height: number;
}

/** The card at `start` stands at its anchor; the others give way, upwards and downwards. */
export function layoutCards(boxes: readonly GroupBox[], start: number): number[] {
  const tops: number[] = [];
  let floor = -Infinity;
  for (const [index, { anchorTop, top, height }] of boxes.entries()) {
    if (index < start) continue;
    tops[index] = Math.max(anchorTop ?? top ?? 0, floor);
    floor = tops[index] + height + CARD_GAP;
  }
  let ceiling = tops[start] ?? 0;
  for (const [index, { anchorTop, top, height }] of [...boxes.entries()].slice(0, start).reverse()) {
    // A card that was pushed below its anchor stays there, so that the column does not jump under the pointer.
    const wanted = Math.max(anchorTop ?? top ?? 0, top ?? -Infinity);
    tops[index] = ceiling = Math.min(wanted, ceiling - CARD_GAP - height);
  }
  return tops;
}

/** Badges that would touch become one, which shows the sum. A badge that has gone into another has the count 0. */
export function layoutBadges(boxes: readonly (GroupBox & { count: number })[]): { top: number; count: number }[] {
  let last: { top: number; count: number } | undefined;
  let floor = -Infinity;
  return boxes.map(({ anchorTop, height, count }) => {
    if (last && (anchorTop ?? -Infinity) < floor) {
      last.count += count;
      return { top: last.top, count: 0 };
    }
    last = { top: anchorTop ?? 0, count };
    floor = last.top + height + BADGE_GAP;
    return last;
  });
}
