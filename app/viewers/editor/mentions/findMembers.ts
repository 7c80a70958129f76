import { fuzzyFilter } from "../../../uikit/inputs/fuzzyFilter.ts";

interface Named {
  alias: string;
  pinyin: string;
  userId: string;
}

/** By name first, then by its sound, then by user id. */
export function findMembers<Member extends Named>(members: readonly Member[], query: string): readonly Member[] {
  if (!query) return members;
  const fields = ["alias", "pinyin", "userId"] as const;
  return [...new Set(fields.flatMap((field) => fuzzyFilter(members, query, (member) => member[field])))];
}

/** "ask@Bob" means Bob, but "ann@example.com" nobody, though all members may have such an address. */
export function isNameOf({ alias, pinyin }: Named, query: string): boolean {
  const typed = query.toLowerCase();
  return [...alias.split(/\s+/), alias, pinyin].some((name) => name.toLowerCase().startsWith(typed));
}
