import { matchSorter } from "match-sorter";

interface Named {
  alias: string;
  pinyin: string;
  userId: string;
}

/** The best match first, of equal ones that of a name, then of its sound, then of a user id. */
export function findMembers<Member extends Named>(members: readonly Member[], query: string): readonly Member[] {
  return query ? matchSorter(members, query, { keys: ["alias", "pinyin", "userId"] }) : members;
}

/** "ask@Bob" means Bob, but "ann@example.com" nobody, though all members may have such an address. */
export function isNameOf({ alias, pinyin }: Named, query: string): boolean {
  const typed = query.toLowerCase();
  return [...alias.split(/\s+/), alias, pinyin].some((name) => name.toLowerCase().startsWith(typed));
}
