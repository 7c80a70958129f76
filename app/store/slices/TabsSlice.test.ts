import { describe, expect, onTestFinished, test, vi } from "vitest";
import { DocEntity } from "../../../sdk/index.ts";
import { snackbarBus } from "../../uikit/notices/bus.ts";
import type { AppStore } from "../AppStore.ts";
import { addNoteCommandListener } from "../tabs/noteCommands.ts";
import { updateAllTabs, warnIfTrashed } from "../tabs/reloadTabs.ts";
import { type OpenedTab, OtherTabType, tabName } from "../tabs/tabList.ts";
import { TabsSlice } from "./TabsSlice.ts";

function note(name: string): DocEntity {
  return DocEntity.fromParam("ann", { kbGuid: "kb", docGuid: name, title: name, category: "/My Notes/" });
}

/** A fresh record each time, as after a refresh. Capitals are links. */
function tab(name: string): OpenedTab {
  return name === name.toUpperCase() ? { link: { key: name, title: name, url: "about:blank" } } : { note: note(name) };
}

/** From a strip such as "a! [b] c?": brackets mark the active tab, "!" a pin, "?" a view that refuses to close. */
function openTabs(strip: string) {
  const settings = new Map<string, string>();
  const settingsApi = {
    get: async (key: string) => settings.get(key),
    set: async (key: string, value: string) => void settings.set(key, value),
  };
  const tabs = new TabsSlice({ requireUser: () => ({ settingsApi }) } as unknown as AppStore);
  for (const word of strip.split(" ").filter(Boolean)) {
    const name = word.replace(/\W/g, "");
    const opened = { ...tab(name), isPinned: word.includes("!") };
    tabs.setOpenedTabs([...tabs.openedTabs, opened], word.includes("[") ? opened : undefined);
    const mayClose = !word.includes("?");
    onTestFinished(addNoteCommandListener((guid) => (guid === name ? Promise.resolve(mayClose) : undefined)));
  }
  const shown = () =>
    tabs.openedTabs
      .map((each) => (each === tabs.activeTab ? `[${tabName(each)}]` : tabName(each)) + (each.isPinned ? "!" : ""))
      .join(" ");
  return { tabs, shown, settings };
}

describe("the strip", () => {
  type Action = (tabs: TabsSlice) => unknown;
  const open =
    (name: string, openInNewTab = false): Action =>
    (tabs) =>
      tabs.openTab(tab(name), { openInNewTab });
  const close =
    (name: string): Action =>
    (tabs) =>
      tabs.closeTab(tab(name));
  const closeOthers =
    (name: string, which: OtherTabType): Action =>
    (tabs) =>
      tabs.closeOtherTabs(tab(name), which);
  const atOnce =
    (...actions: Action[]): Action =>
    (tabs) =>
      Promise.all(actions.map(async (action) => action(tabs)));

  test.each<[string, string, Action, string]>([
    ["opens the first tab", "", open("x"), "[x]"],
    ["replaces the active tab", "a [b] c", open("x"), "a [x] c"],
    ["replaces a link", "[L] c", open("x"), "[x] c"],
    ["only activates what is open", "a! [b]", open("a"), "[a]! b"],
    ["appends when asked to", "[a] b", open("x", true), "a b [x]"],
    ["appends after a pinned tab", "[a]! b", open("x"), "a! b [x]"],
    ["appends when the view refuses", "[a]? b", open("x"), "a b [x]"],
    ["shows the later of two quick clicks", "[a] b", atOnce(open("x"), open("y")), "[y] b"],
    ["opens one tab for a double click", "[a] b", atOnce(open("x"), open("x")), "[x] b"],
    ["adds each of several once", "[a]", (tabs) => tabs.openNotesInNewTab(["x", "a", "y", "x"].map(note)), "a [x] y"],
    ["closes the last tab", "a b [c]", close("c"), "a [b]"],
    ["closes the first tab", "[a] b c", close("a"), "[b] c"],
    ["closes the only tab", "[a]", close("a"), ""],
    ["activates the closed position", "[a] L c", close("L"), "a [c]"],
    ["keeps a pinned tab, whatever record is given", "[a]! b", close("a"), "[a]! b"],
    ["keeps a tab whose view refuses", "[a]? b", close("a"), "[a] b"],
    ["closes a tab once", "[a] b c", atOnce(close("a"), close("a")), "[b] c"],
    ["closes to the right", "[a] b c! d? e", closeOthers("a", OtherTabType.Right), "a c! [d]"],
    ["closes to the left", "a L [c] d", closeOthers("c", OtherTabType.Left), "[c] d"],
    ["closes all others", "[a] b c d", closeOthers("b", OtherTabType.All), "[b]"],
    [
      "forces pinned and refusing tabs out",
      "a b! [c]? d",
      (tabs) => tabs.forceCloseNotes(["b", "c"].map(note)),
      "[a] d",
    ],
    ["stays when a note without a tab is forced out", "a [b]", (tabs) => tabs.forceCloseNotes([note("x")]), "a [b]"],
    ["keeps the pin of a changed note", "a! [b]", (tabs) => tabs.updateNoteTabs([note("a")]), "a! [b]"],
    ["pins no link", "[L]", (tabs) => tabs.pinTab(tab("L")), "[L]"],
  ])("%s", async (_name, before, action, after) => {
    const { tabs, shown } = openTabs(before);
    await action(tabs);
    await expect.poll(shown).toBe(after);
  });
});

test("a web page is loaded anew when it is chosen while it shows, or a day later", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { tabs } = openTabs("[a]!");
  const open = async (url: string) => {
    await tabs.openLink({ key: "message", title: "Plan", url });
    return tabs.activeTab?.link?.url;
  };
  expect([await open("/1"), await open("/2")]).toEqual(["/1", "/2"]);
  tabs.setActiveTab(tab("a"));
  expect(await open("/3")).toBe("/2");
  tabs.setActiveTab(tab("a"));
  vi.advanceTimersByTime(25 * 3_600_000);
  expect(await open("/4")).toBe("/4");
});

test("pins are stored in their order, also over a damaged list and when they come in a burst", async () => {
  const { tabs, settings } = openTabs("[a] b c d");
  settings.set("PinnedNotes", "{oops");
  await Promise.all(["c", "a", "b", "d", "a"].map((name) => tabs.pinTab(tab(name))));
  await tabs.forceCloseNotes([note("d")]);
  expect(JSON.parse(settings.get("PinnedNotes") ?? "")).toEqual(
    ["c", "b"].map((docGuid) => ({ kbGuid: "kb", docGuid })),
  );
});

test("a refresh replaces only the records that have changed", () => {
  const [same, renamed] = [note("a"), note("b")];
  const tabs: OpenedTab[] = [{ note: same }, { note: renamed, isPinned: true, extraData: { type: "toc" } }, tab("L")];
  const records = new Map([["a", same.clone()]]);
  expect(updateAllTabs(tabs, records)).toBeNull();

  records.set("b", Object.assign(renamed.clone(), { title: "new", protected: 1 }));
  const updated = updateAllTabs(tabs, records);
  expect(updated?.[0]).toBe(tabs[0]);
  expect(updated?.[1]).toMatchObject({
    note: { title: "new", protected: 1 },
    isPinned: true,
    extraData: { type: "toc" },
  });
});

test("a note that is gone is called trashed only if it was ever sent", () => {
  const notices: unknown[] = [];
  onTestFinished(snackbarBus.on("showSnackbar", (content) => notices.push(content)));
  for (const shown of [note("Unsent"), Object.assign(note("Plan.md"), { version: 3 })])
    warnIfTrashed(shown, Object.assign(shown.clone(), { deletedInfo: {} }));
  expect(notices).toEqual(["“Plan” has been moved to the trash."]);
});
