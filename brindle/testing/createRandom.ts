/** Whole numbers from 0 up to a bound that is left out. The same seed gives the same row of them. */
export function createRandom(seed: number): (below: number) => number {
  let state = seed * 7919;
  return (below) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}
