import { expect, test } from "vitest";
import { DocEntity } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import "../../testing/renderPage.tsx";
import { CollabView } from "./CollabView.ts";

test("a note stays open whatever the editor reports of it, unless it can't be loaded", () => {
  const failures: string[] = [];
  const onLoadError = ({ message }: Error) => void failures.push(message);
  const noteViews = { setUnstored: () => {} };
  const store = { requireUser: () => ({ sync: () => {} }), noteViews } as unknown as AppStore;
  const view = new CollabView(store, {
    note: Object.assign(new DocEntity(), { title: "Plan" }),
    noteExtraType: "none",
    onLoadError,
  });
  for (const code of ["DocumentRepaired", "NotStored", "WriteForbidden", "AuthError"])
    view.handleError(Object.assign(new Error(code), { code }));
  view.handleError(new Error("no such document"));
  expect(failures).toEqual(["AuthError", "no such document"]);
});
