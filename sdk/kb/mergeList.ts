/**
 * Joins what this device and the others made of a list. An addition, removal or new value wins over no change; where
 * both sides changed an entry, a removal wins, and else the value from here.
 * @param base The list as they last agreed on it. An empty one leads to all that either side has.
 */
export function mergeList<Value>(
  base: ReadonlyMap<string, Value>,
  mine: ReadonlyMap<string, Value>,
  theirs: ReadonlyMap<string, Value>,
): Map<string, Value> {
  const merged = new Map(theirs);
  for (const key of base.keys()) if (!mine.has(key)) merged.delete(key);
  for (const [key, value] of mine) {
    const wasRemoved = base.has(key) && !theirs.has(key);
    if (value !== base.get(key) && !wasRemoved) merged.set(key, value);
  }
  return merged;
}

/**
 * The list on which both sides agree by now: `base`, with those of the changes in `sent` that `theirs` shows. They have
 * arrived, though no answer may have told so.
 */
export function withArrived<Value>(
  base: ReadonlyMap<string, Value>,
  sent: ReadonlyMap<string, Value>,
  theirs: ReadonlyMap<string, Value>,
): Map<string, Value> {
  const agreed = new Map(base);
  for (const [key, value] of sent) if (theirs.get(key) === value) agreed.set(key, value);
  for (const key of base.keys()) if (!sent.has(key) && !theirs.has(key)) agreed.delete(key);
  return agreed;
}
