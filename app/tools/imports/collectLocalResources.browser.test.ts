import { expect, onTestFinished, test, vi } from "vitest";
import { collectLocalResources } from "./collectLocalResources.ts";

test("an imported document's files are read by their paths on this computer only", async () => {
  const readFile = vi.fn((_path: string) => Promise.resolve(new Uint8Array()));
  vi.stubGlobal("orvApp", { utils: { shell: { readFile } } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const own = {
    "a b.png": "/docs/a b.png",
    "img%2F1.png": "/docs/img/1.png",
    "/top/1.png": "/top/1.png",
    "file:///C:/1.png": "C:/1.png",
    "C:\\top\\1.png": "C:\\top\\1.png",
  };
  const foreign = [
    "//host/1.png",
    "\\\\host\\1.png",
    "/%2Fhost/1.png",
    "/%5Chost/1.png",
    "file:////host/1.png",
    "file:///%5C%5Chost/1.png",
    "file://host/1.png",
    "FILE:////host/1.png",
    "https://host/1.png",
  ];
  await collectLocalResources("/docs/", [...foreign, ...Object.keys(own)]);
  expect(readFile.mock.calls.map(([path]) => path)).toEqual(Object.values(own));
});

test.each(["NFC", "NFD"])("a file is found whose name is in the form %s", async (form) => {
  const name = "/docs/Übersicht.png".normalize(form);
  const readFile = (path: string) => (path === name ? Promise.resolve(new Uint8Array()) : Promise.reject(new Error()));
  vi.stubGlobal("orvApp", { utils: { shell: { readFile } } });
  onTestFinished(() => void vi.unstubAllGlobals());
  const references = ["Übersicht.png", "Übersicht.png".normalize("NFD"), "other.png"];
  expect([...(await collectLocalResources("/docs/", references)).keys()]).toEqual(references.slice(0, 2));
});
