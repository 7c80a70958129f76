/** Where a gap between two items is in a changed list: beside the same items, else as near to them as can be. */
export function followGap(before: ArrayLike<unknown>, after: ArrayLike<unknown>, gap: number): number {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  if (gap <= start) return gap;
  let end = 0;
  while (end < shorter - start && before[before.length - 1 - end] === after[after.length - 1 - end]) end++;
  return gap >= before.length - end ? gap + after.length - before.length : Math.min(gap, after.length - end);
}
