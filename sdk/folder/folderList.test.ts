import { expect, test } from "vitest";
import { buildTree } from "./buildTree.ts";
import { readFolderList, writeFolderList } from "./folderList.ts";

test("a folder list is read with or without outer slashes, with the parents that it lacks, and written in order", () => {
  const folders = readFolderList({ folders: "A*E/B/C*/D/", positions: '{"/A/":7,"/D/":0}' });
  expect(Object.fromEntries(folders)).toEqual({ "/A/": 7, "/D/": 1, "/E/": 1, "/E/B/": 1, "/E/B/C/": 1 });
  expect(writeFolderList(folders)).toEqual({
    folders: "/A/*/D/*/E/*/E/B/*/E/B/C/",
    positions: '{"/A/":7,"/D/":1,"/E/":1,"/E/B/":1,"/E/B/C/":1}',
  });
  expect(readFolderList(writeFolderList(new Map()))).toEqual(new Map());
  expect(() => readFolderList({ folders: "A**B", positions: "" })).toThrow("name");
});

test("a tree is sorted by position and name, and sums its counts", () => {
  const rows = [
    ["b", "top", 1],
    ["z", "top", 0],
    ["a", "top", 1],
    ["a1", "a", 0],
    ["a2", "a1", 0],
    ["top", "top", 0],
  ] as const;
  const nodes = rows.map(([name, parent, position]) => ({ name, parent, position, noteCount: 1 }));
  const tree = buildTree(nodes, "top", {
    id: (node) => node.name,
    parentId: (node) => node.parent,
    position: (node) => node.position,
  });
  expect(tree).toMatchObject([
    { name: "z", noteCount: 1 },
    { name: "a", noteCount: 3, children: [{ name: "a1", noteCount: 2, children: [{ name: "a2", children: [] }] }] },
    { name: "b", noteCount: 1 },
  ]);
});
