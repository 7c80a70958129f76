import { expect, inject, test } from "vitest";
import { addNote, newDevice } from "../../../sdk/testing/notes.ts";
import { findNotesOfFile } from "./findNotesOfFile.ts";

test("a link finds the note of its file, and of several with that name the one in its folder", async () => {
  const device = await newDevice(inject("serverUrl"));
  const paths = [
    "/README.md",
    "/docs/README.md",
    "/docs/api/README.md",
    "/my/docs/guide/README.md",
    "/docs/100% 笔记.md",
    "/other/Upgraded",
    "/docs/contact.md",
    "/other/contact.md",
  ];
  const add = (path: string) => {
    const [, category = "", title = ""] = /^(.*\/)(.*)$/.exec(path) ?? [];
    return addNote(device, { category, title, ...(title.endsWith(".md") && { type: "lite/markdown" }) });
  };
  const home = await add("/docs/Start here.md");
  for (const path of paths) await add(path);
  const renamed = {
    "/docs/price-list.md": "Prices 2026.md",
    "/docs/contact.md": "Anna Berg.md",
    "/docs/faq/README.md": "Questions.md",
  };
  for (const [path, title] of Object.entries(renamed))
    await device.kb.docApi.updateDocInfo((await add(path)).docGuid, { title });
  const find = async (address: string) => {
    const notes = await findNotesOfFile(device.kb, address, home.docGuid);
    return notes.map(({ category, title }) => category + title).sort();
  };

  const cases = {
    "README.md": ["/docs/README.md"],
    "./api/README.md#usage": ["/docs/api/README.md"],
    "..\\README.markdown": ["/README.md"],
    "/docs/guide/README.md": ["/my/docs/guide/README.md"],
    "elsewhere/README.md": ["/README.md", "/docs/README.md", "/docs/api/README.md", "/my/docs/guide/README.md"],
    "api/100%25%20%E7%AC%94%E8%AE%B0.md": ["/docs/100% 笔记.md"],
    "100% 笔记.md": ["/docs/100% 笔记.md"],
    "Upgraded.md": ["/other/Upgraded"],
    "price-list.md": ["/docs/Prices 2026.md"],
    "contact.md": ["/docs/contact.md"],
    "../other/contact.md": ["/other/contact.md"],
    "faq/README.md": ["/docs/faq/Questions.md"],
    "api/": [],
    "gone.md": [],
  };
  const found = Object.keys(cases).map(async (address) => [address, await find(address)]);
  expect(Object.fromEntries(await Promise.all(found))).toEqual(cases);
});
