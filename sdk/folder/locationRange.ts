/** The index keys of a folder's location and of all locations below it; the upper bound is excluded. */
export function locationRange(kbGuid: string, location: string): [lower: string[], upper: string[]] {
  // "0" is the character after "/".
  return [
    [kbGuid, location],
    [kbGuid, `${location.slice(0, -1)}0`],
  ];
}
