import { expect, test } from "vitest";
import { FolderEntity } from "../../../sdk/index.ts";
import { findFolder, nearestLocation, positionsAfterStep, relocate } from "./folderTree.ts";
import { verifyBrotherFolderName, verifyChildFolderName } from "./verifyFolderName.ts";

function folder(parent: string, name: string, children: FolderEntity[] = []): FolderEntity {
  return Object.assign(FolderEntity.create("kb", parent, name, 0), { children });
}

const work = folder("/A/", "work");
const a = folder("/", "A", [work, folder("/A/", "B")]);
const folders = [folder("/", "AB"), a, folder("/", "C")];

test.each([
  { location: "/A/B/", found: "/A/B/", nearest: "/A/B/" },
  { location: "/AB/", found: "/AB/", nearest: "/AB/" },
  { location: "/A/gone/B/", found: undefined, nearest: "/A/" },
  { location: "/B/", found: undefined, nearest: "/" },
])("looking for $location", ({ location, found, nearest }) => {
  expect(findFolder(folders, location)?.location).toBe(found);
  expect(nearestLocation(folders, location)).toBe(nearest);
});

test("a move takes the descendants along, and no folder whose name begins alike", () => {
  const moved = ["/A/", "/A/B/", "/AB/", "/"].map((location) => relocate(location, { from: "/A/", to: "/C/A/" }));
  expect(moved).toEqual(["/C/A/", "/C/A/B/", "/AB/", "/"]);
});

test.each([
  { location: "/C/", direction: "up", positions: [2, 4, 3] },
  { location: "/AB/", direction: "down", positions: [5, 4, 6] },
  { location: "/AB/", direction: "up", positions: [-1, 4, 6] },
] as const)("$location moves $direction", ({ location, direction, positions }) => {
  expect(positionsAfterStep(folders, location, direction).map(({ position }) => position)).toEqual(positions);
});

test.each([
  { name: "Work", refusal: "folder.duplicationOfName" },
  { name: "b", refusal: "folder.duplicationOfName" },
  { name: "C", refusal: "" },
  { name: " two words", refusal: "" },
  ...Array.from('\\/:*?"<>|@', (character) => ({ name: `x${character}`, refusal: "folder.specialCharactersOfName" })),
])("the name $name in /A/", ({ name, refusal }) => {
  expect(verifyBrotherFolderName(name, work, folders, (id) => id)).toBe(refusal);
  expect(verifyChildFolderName(name, a, folders, (id) => id)).toBe(refusal);
});
