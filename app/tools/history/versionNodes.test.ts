import { expect, test } from "vitest";
import type { VersionEntity } from "../../../sdk/index.ts";
import { needsEncryption, toVersionNodes } from "./versionNodes.ts";

function record(version: number, ...minors: number[]): VersionEntity {
  const writer = { editorGuid: "", clientType: "", clientVersion: "", objGuid: "", objType: "document" };
  return { ...writer, version, encryption: 0, minorVersions: minors.map((minor) => record(minor)) };
}

test("a group is compared with the state before it, a minor version with the step before it", () => {
  const nodes = toVersionNodes([record(9, 9, 8), record(7, 6, 5), record(4)]).flatMap((node) => [
    node,
    ...node.children,
  ]);
  expect(nodes.map(({ id, older, isCurrent }) => [id, older?.version, isCurrent])).toEqual([
    ["root/9", 7, true],
    ["child/9", 8, true],
    ["child/8", 7, false],
    ["root/7", 4, false],
    ["child/6", 5, false],
    ["child/5", 4, false],
    ["child/4", undefined, false],
  ]);
});

test("a note has to be encrypted before it goes back to an encrypted version", () => {
  const nodes = toVersionNodes([record(9), { ...record(8), encryption: 1 }, record(7)]);
  const barred = ([0, 1] as const).map((isProtected) =>
    nodes.flatMap((node) => (needsEncryption(node, { protected: isProtected }) ? node.record.version : [])),
  );
  expect(barred).toEqual([[8], []]);
});
