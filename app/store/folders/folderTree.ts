import { ROOT_FOLDER } from "../categoryItem.ts";

interface Folder<Self> {
  location: string;
  children?: Self[];
}

/** A folder was renamed or moved, and with it all below. */
export interface Relocation {
  from: string;
  to: string;
}

export function findFolder<T extends Folder<T>>(folders: readonly T[], location: string): T | null {
  const folder = folders.find((candidate) => location.startsWith(candidate.location));
  if (!folder) return null;
  return folder.location === location ? folder : findFolder(folder.children ?? [], location);
}

export function childFolders<T extends Folder<T>>(folders: readonly T[], parentLocation: string): readonly T[] {
  return parentLocation === ROOT_FOLDER ? folders : (findFolder(folders, parentLocation)?.children ?? []);
}

/** "/A/B/" gives "/", "/A/" and "/A/B/". */
export function locationChain(location: string): string[] {
  const chain = [ROOT_FOLDER];
  for (const name of location.split("/").filter(Boolean)) chain.push(`${chain.at(-1)}${name}/`);
  return chain;
}

/** The location itself if the tree has it, else that of its nearest ancestor. */
export function nearestLocation<T extends Folder<T>>(folders: readonly T[], location: string): string {
  return locationChain(location).findLast((candidate) => findFolder(folders, candidate)) ?? ROOT_FOLDER;
}

export function relocate(location: string, { from, to }: Relocation): string {
  return location.startsWith(from) ? to + location.slice(from.length) : location;
}

/** Folders or tags with all their descendants, each before its children. */
export function withDescendants<T extends { children?: T[] }>(nodes: readonly T[]): T[] {
  return nodes.flatMap((node) => [node, ...withDescendants(node.children ?? [])]);
}

/** The siblings with the positions that put the one at `location` one place up or down. */
export function positionsAfterStep(
  siblings: readonly { kbGuid: string; location: string }[],
  location: string,
  direction: "up" | "down",
) {
  const step = direction === "up" ? -3 : 3;
  return siblings.map((sibling, index) => ({
    kbGuid: sibling.kbGuid,
    location: sibling.location,
    position: 2 * (index + 1) + (sibling.location === location ? step : 0),
  }));
}
