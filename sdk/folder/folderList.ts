import { OrvSdkError } from "../core/OrvSdkError.ts";
import { MAX_LEVELS } from "./buildTree.ts";

/** The two key-value entries in which the server keeps the folders of a knowledge base. */
interface FolderTexts {
  /** The locations, joined by "*". */
  folders: string;
  /** JSON of the positions by location. */
  positions: string;
}

/** The positions of folders by their locations. */
export type FolderPositions = ReadonlyMap<string, number>;

export function writeFolderList(list: FolderPositions): FolderTexts {
  const locations = [...list.keys()].sort();
  return {
    folders: locations.join("*"),
    positions: JSON.stringify(Object.fromEntries(locations.map((location) => [location, list.get(location)]))),
  };
}

/** @throws OrvSdkError InvalidParams when an entry has no name. */
export function readFolderList({ folders, positions }: FolderTexts): FolderPositions {
  if (!folders) return new Map();
  const stored = JSON.parse(positions || "{}") as Record<string, unknown>;
  const read = folders.split("*").map((entry): [string, number] => {
    const path = entry.replace(/^\/|\/$/g, "");
    OrvSdkError.checkParam(path && !path.endsWith("/"), `folder without a name: ${entry}`);
    const location = `/${path}/`;
    return [location, Number(stored[location]) || 1];
  });
  return withParents(new Map(read));
}

/** Whether a folder may be made for a note that names this location as its category. */
export function isFolderLocation(category: string): boolean {
  return /^(?:\/[^/*]+)+\/$/.test(category) && levelOf(category) <= MAX_LEVELS;
}

function levelOf(location: string): number {
  return location.split("/").length - 2;
}

/**
 * A folder can't be shown without its parent, which another client or device may have left out or deleted. One that
 * lies too deep to be shown is dropped.
 */
export function withParents(list: FolderPositions): FolderPositions {
  const complete = new Map([...list].filter(([location]) => levelOf(location) <= MAX_LEVELS));
  for (const location of complete.keys()) {
    for (let end = location.indexOf("/", 1); end < location.length - 1; end = location.indexOf("/", end + 1)) {
      const parent = location.slice(0, end + 1);
      if (!complete.has(parent)) complete.set(parent, 1);
    }
  }
  return complete;
}
