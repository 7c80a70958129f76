import { expect, test } from "vitest";
import { groupVersions } from "./groupVersions.ts";

const at = (minute: number, editorGuid = "ann", encryption = 0) => ({
  version: minute * 60_000,
  editorGuid,
  encryption,
});

test.each([
  { name: "the present state stands alone", versions: [at(9), at(8), at(7), at(6)], minutes: [[9], [8, 7, 6]] },
  { name: "a sitting has an end", versions: [at(30), at(20), at(12), at(9)], minutes: [[30], [20, 12], [9]] },
  {
    name: "another writer begins a group",
    versions: [at(4), at(3), at(2, "bo"), at(1)],
    minutes: [[4], [3], [2], [1]],
  },
  { name: "so does encryption", versions: [at(4), at(3), at(2, "ann", 1)], minutes: [[4], [3], [2]] },
])("$name", ({ versions, minutes }) => {
  const groups = groupVersions(versions).map((head) => [head, ...(head.minorVersions ?? [])]);
  expect(groups.map((group) => group.map(({ version }) => version / 60_000))).toEqual(minutes);
});
