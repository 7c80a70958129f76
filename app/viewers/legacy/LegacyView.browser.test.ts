import { expect, test } from "vitest";
import { DocEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import "../../testing/renderPage.tsx";
import { LegacyView } from "./LegacyView.ts";

test("a title that was just typed stays when a record comes from the midst of the typing", async () => {
  const stored: string[] = [];
  const docApi = {
    updateDocInfo: async (_: string, { title }: { title: string }) => void stored.push(title),
    refreshDocList: async () => {},
    startSyncKb: () => {},
  };
  const user = { getKbService: () => ({ docApi }) };
  const tabs = { updateOpenedNotes: async () => {} };
  const store = { kbs: { getKb: () => ({}) }, requireUser: () => user, tabs } as unknown as AppStore;
  const show = (title: string) => {
    view.update({ note: Object.assign(new DocEntity(), { title }), noteExtraType: "none" }, false);
    return view.titleField?.value;
  };
  const view = new LegacyView(store, { note: Object.assign(new DocEntity(), { title: "" }), noteExtraType: "none" });
  view.titleField = document.createElement("textarea");
  for (const title of ["C", "Codes"]) {
    view.titleField.value = title;
    view.writeTitle();
    await expect.poll(() => stored.at(-1)).toBe(title);
  }
  expect(["C", "Codes", "Somebody's", "C"].map(show)).toEqual(["Codes", "Codes", "Somebody's", "C"]);
});
