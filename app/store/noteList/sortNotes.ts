import type { DocEntity } from "../../../sdk/index.ts";

/** The values are stored in the users' settings, "dateCreatedAsx" with its x. */
export const SortType = {
  Unsorted: "Unsorted",
  TitleAsc: "titleAsc",
  DateCreatedAsc: "dateCreatedAsx",
  DateModifiedAsc: "dateModifiedAsc",
  TitleDesc: "titleDesc",
  DateCreatedDesc: "dateCreatedDesc",
  DateModifiedDesc: "dateModifiedDesc",
  DateDeletedDateDesc: "dateDeletedDateDesc",
} as const;
export type SortType = (typeof SortType)[keyof typeof SortType];

// One collator for all comparisons: `localeCompare` with options builds a new one each time.
const titles = new Intl.Collator(undefined, { sensitivity: "base" });

type Comparison = (a: DocEntity, b: DocEntity) => number;

const lastModifiedFirst: Comparison = (a, b) => b.dataModified - a.dataModified;

const comparisons: Record<SortType, Comparison> = {
  [SortType.Unsorted]: lastModifiedFirst,
  [SortType.TitleAsc]: (a, b) => titles.compare(a.title, b.title),
  [SortType.TitleDesc]: (a, b) => titles.compare(b.title, a.title),
  [SortType.DateCreatedAsc]: (a, b) => a.created - b.created,
  [SortType.DateCreatedDesc]: (a, b) => b.created - a.created,
  [SortType.DateModifiedAsc]: (a, b) => a.dataModified - b.dataModified,
  [SortType.DateModifiedDesc]: lastModifiedFirst,
  [SortType.DateDeletedDateDesc]: (a, b) => (b.deletedInfo?.created ?? 0) - (a.deletedInfo?.created ?? 0),
};

/** Nothing for a setting that is absent or names an order that we don't know. */
export function parseSortType(stored: string): SortType | undefined {
  return Object.values(SortType).find((type) => type === stored);
}

/** Stable and in place. Pinned notes come first in every order. */
export function sortNotes(notes: DocEntity[], sortType: SortType): void {
  const compare = comparisons[sortType];
  notes.sort((a, b) => Number(b.top) - Number(a.top) || compare(a, b));
}
