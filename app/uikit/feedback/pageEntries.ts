import { range } from "es-toolkit";

/** The pages to offer, counted from 1, with "..." for those left out. */
export function pageEntries(current: number, count: number): (number | "...")[] {
  if (count <= 7) return range(1, count + 1);
  if (current < 4) return [1, 2, 3, 4, 5, "...", count];
  if (current >= count - 4) return [1, "...", ...range(count - 4, count + 1)];
  return [1, "...", current, current + 1, current + 2, "...", count];
}
