import { expect, onTestFinished, test } from "vitest";
import { DocEntity, FolderEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../AppStore.ts";
import { addNoteCommandListener } from "../tabs/noteCommands.ts";
import { deleteFolder } from "./folderActions.ts";

test("a folder is deleted once the open notes in it are saved", async () => {
  const events: string[] = [];
  const save = (docGuid: string) => Promise.resolve().then(() => events.push(`${docGuid} saved`) > 0);
  onTestFinished(addNoteCommandListener(save));
  const openedTabs = ["/Trip/Lisbon/", "/Work/"].map((category) => ({
    note: DocEntity.fromParam("ann", { kbGuid: "kb", docGuid: category, title: "Plan.md", category }),
  }));
  const nothing = () => Promise.resolve();
  const store = {
    tabs: { openedTabs, updateOpenedNotes: nothing },
    category: { refreshNotes: nothing },
    trees: { refreshFolders: nothing },
    favoriteList: { refreshFavorite: nothing },
    requireKb: () => ({ folderApi: { deleteFolder: async () => events.push("deleted") } }),
  } as unknown as AppStore;
  await deleteFolder(store, FolderEntity.at("kb", "/Trip/", 1));
  expect(events).toEqual(["/Trip/Lisbon/ saved", "deleted"]);
});
