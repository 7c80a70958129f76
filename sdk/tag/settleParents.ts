import { minBy } from "es-toolkit";
import { constants } from "../core/constants.ts";
import type { TagEntity } from "./TagEntity.ts";

/**
 * Gives every tag a way to the root, in place. One device may delete a tag under which another has put one, and two
 * can move two tags under each other. The tag without a parent then stands at the top, and so does the one of a circle
 * that was placed first: the last move counts.
 */
export function settleParents(tags: TagEntity[]): TagEntity[] {
  const byGuid = new Map(tags.map((tag) => [tag.tagGuid, tag]));
  const settled = new Set<TagEntity>();
  for (const tag of tags) {
    const chain: TagEntity[] = [];
    let next: TagEntity | undefined = tag;
    while (next && !settled.has(next)) {
      settled.add(next);
      chain.push(next);
      const parent = byGuid.get(next.parentGuid);
      const circle = parent && chain.includes(parent) ? chain.slice(chain.indexOf(parent)) : [];
      const top = parent ? minBy(circle, ({ pos }) => pos) : next;
      if (top) top.parentGuid = constants.rootTagGuid;
      next = parent;
    }
  }
  return tags;
}
