import { runInAction } from "mobx";
import { expect, inject, test } from "vitest";
import { addNote, newDevice } from "../../../sdk/testing/notes.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { getWikiLinks } from "./wikiLinks.ts";

test("the closest titles are suggested first, however many others hold one of the words", async () => {
  const device = await newDevice(inject("serverUrl"));
  runInAction(() => (getAppStore().user = device.user));
  const others = Array.from({ length: 60 }, (_each, index) => `Old walnut cake ${index}`);
  for (const title of [...others, "Walnut pesto", "Walnut", "Pesto"])
    await addNote(device, { title: `${title}.md`, type: "lite/markdown" });
  const suggest = async (query: string) => (await getWikiLinks(device.kb, query)).map(({ name }) => name);

  expect((await suggest("walnut pes"))[0]).toBe("Walnut pesto");
  expect((await suggest("pes  WALN"))[0]).toBe("Walnut pesto");
  expect((await suggest("walnut")).slice(0, 2)).toEqual(["Walnut", "Walnut pesto"]);
  expect(await suggest("walnut pesto.md")).toHaveProperty("0", "Walnut pesto");
  expect((await suggest("pesto 7x")).toSorted()).toEqual(["Pesto", "Walnut pesto"]);
});
