// The rules of the tab strip, as functions that never change the list they are given.
import { uniqBy } from "es-toolkit";
import type { DocEntity, KbEntity } from "../../../sdk/index.ts";
import { extractNoteTitle } from "../notes/noteKinds.ts";

/** What the pane beside a note shows: nothing, the outline, the style palette or a second note. */
export type TabExtraData = { type: "none" | "toc" | "style" } | { type: "noteExtra"; kbGuid: string; docGuid: string };

export interface TabLink {
  url: string;
  title: string;
  key: string;
  /** In ms since 1970. */
  opened?: number;
}

/** The target of a wiki link for which no note exists yet. */
export interface KeywordTab {
  kb: KbEntity;
  /** The knowledge base's guid, "-" and the name. */
  key: string;
  name: string;
  /** The guid that a note made from it gets, or "". */
  linkId: string;
}

type TabContent =
  | { note: DocEntity; link?: undefined; keyword?: undefined }
  | { link: TabLink; note?: undefined; keyword?: undefined }
  | { keyword: KeywordTab; note?: undefined; link?: undefined };

/** Records are replaced all the time, so a tab is known by `tabKey` and never by its record. */
export type OpenedTab = TabContent & {
  isPinned?: boolean;
  /** The note is being deleted or moved away, and is not read again. */
  readyClose?: boolean;
  extraData?: TabExtraData;
};

export type TabList = readonly OpenedTab[];

export const OtherTabType = { All: 0, Left: 1, Right: 2 } as const;
export type OtherTabType = (typeof OtherTabType)[keyof typeof OtherTabType];

export function tabKey(tab: OpenedTab): string {
  if (tab.note) return `note:${tab.note.docGuid}`;
  return tab.link ? `link:${tab.link.key}` : `keyword:${tab.keyword.key}`;
}

export function tabName(tab: OpenedTab): string {
  if (tab.note) return extractNoteTitle(tab.note);
  return tab.link ? tab.link.title : tab.keyword.name;
}

export function indexOfTab(tabs: TabList, tab: OpenedTab): number {
  const key = tabKey(tab);
  return tabs.findIndex((each) => tabKey(each) === key);
}

export function findNoteTab(tabs: TabList, docGuid: string): OpenedTab | undefined {
  return tabs.find((tab) => tab.note?.docGuid === docGuid);
}

/** Adds those that are not open yet, each once. */
export function appendTabs(tabs: TabList, added: TabList): TabList {
  return uniqBy([...tabs, ...added], tabKey);
}

/** The tab that takes the removed one's place is the next active one; at the end of the strip, the one before. */
export function removeTab(tabs: TabList, index: number): { tabs: TabList; active: OpenedTab | undefined } {
  const rest = tabs.toSpliced(index, 1);
  return { tabs: rest, active: rest[index] ?? rest.at(-1) };
}

export function otherTabs(tabs: TabList, tab: OpenedTab, which: OtherTabType): TabList {
  const index = indexOfTab(tabs, tab);
  if (index < 0) return [];
  const right = which === OtherTabType.Left ? [] : tabs.slice(index + 1);
  const left = which === OtherTabType.Right ? [] : tabs.slice(0, index);
  return [...right, ...left];
}

/** Null when no tab holds the note. */
export function changeNoteTab(
  tabs: TabList,
  docGuid: string,
  changes: Pick<OpenedTab, "isPinned" | "readyClose" | "extraData">,
): TabList | null {
  if (!findNoteTab(tabs, docGuid)) return null;
  return tabs.map((tab) => (tab.note?.docGuid === docGuid ? { ...tab, ...changes } : tab));
}

/** Null when no tab holds the note. */
export function updateNoteTab(tabs: TabList, note: DocEntity): TabList | null {
  if (!findNoteTab(tabs, note.docGuid)) return null;
  return tabs.map((tab) =>
    tab.note?.docGuid === note.docGuid ? { note, isPinned: tab.isPinned, extraData: tab.extraData } : tab,
  );
}

/** Null when no tab holds the note. */
export function updateNoteTabExtra(tabs: TabList, docGuid: string, extra?: TabExtraData | null): TabList | null {
  return changeNoteTab(tabs, docGuid, { extraData: extra ?? undefined, readyClose: undefined });
}
