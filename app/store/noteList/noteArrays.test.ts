import { describe, expect, test } from "vitest";
import type { DeletedEntity } from "../../../sdk/index.ts";
import { guidsOf, sampleNote } from "../../testing/sampleNote.ts";
import { changeMark, commonMarks } from "../notes/noteMarks.ts";
import { arrangeNotes, followSelection, reuseUnchanged, updateNotesInArray } from "./noteArrays.ts";
import { parseSortType } from "./sortNotes.ts";

const deletedAt = (created: number) => ({ created }) as DeletedEntity;

describe("a list", () => {
  const notes = [
    sampleNote("a", {
      title: "Éclair",
      created: 1,
      dataModified: 3,
      markers: "Red*Blue*Green",
      deletedInfo: deletedAt(2),
    }),
    sampleNote("b", { title: "zebra", created: 3, dataModified: 2, markers: "Red", deletedInfo: deletedAt(1) }),
    sampleNote("pin", { title: "middle", created: 2, dataModified: 2, top: true, deletedInfo: deletedAt(0) }),
    sampleNote("c", { title: "eclair", created: 2, dataModified: 1, markers: "Blue*Red", deletedInfo: deletedAt(3) }),
  ];

  test.each([
    { stored: "titleAsc", order: "pin a c b" },
    { stored: "titleDesc", order: "pin b a c" },
    { stored: "dateCreatedAsx", order: "pin a c b" },
    { stored: "dateCreatedDesc", order: "pin b c a" },
    { stored: "dateModifiedAsc", order: "pin c b a" },
    { stored: "dateModifiedDesc", order: "pin a b c" },
    { stored: "Unsorted", order: "pin a b c" },
    { stored: "", type: "searchResult", order: "a b pin c" },
    { stored: "titleAsc", type: "trash", order: "pin c a b" },
    { stored: "titleAsc", marks: ["Red", "Blue"], order: "a c" },
    { stored: "titleAsc", marks: ["Grey"], order: "" },
  ] as const)("of type $type by $stored with the marks $marks reads $order", (row) => {
    const options = { type: row.type ?? "normal", key: "/", sortType: parseSortType(row.stored) } as const;
    expect(guidsOf(arrangeNotes(notes, options, row.marks ?? []))).toBe(row.order);
    expect(guidsOf(notes)).toBe("a b pin c");
  });
});

test("an update keeps the entry's pin and search marks, and leaves the given record alone", () => {
  const list = [sampleNote("a", { top: true, highlight: { title: "<em>a</em>" } }), sampleNote("b")];
  const written = sampleNote("a", { markers: "Red" });
  const [a, b] = updateNotesInArray(list, [written]) ?? [];
  expect([a?.markers, a?.top, a?.highlight?.title, written.top]).toEqual(["Red", true, "<em>a</em>", false]);
  expect(b).toBe(list[1]);
  expect(updateNotesInArray(list, [sampleNote("other")])).toBeNull();
});

test("a new query keeps the records that are unchanged, and only those", () => {
  const known = ["same", "renamed", "pinned", "abstract", "found"].map((name) => sampleNote(name));
  const fresh = known.map((note) => Object.assign(note.clone(), { params: {} }));
  Object.assign(known[4] ?? {}, { changedFields: undefined });
  Object.assign(fresh[4] ?? {}, { highlight: { title: "<em>found</em>" } });
  Object.assign(fresh[1] ?? {}, { title: "new" });
  fresh[2]?.switchTop();
  fresh[3]?.updateAbstract("text");
  expect(guidsOf(reuseUnchanged(fresh, known).filter((note) => known.includes(note)))).toBe("same");
});

test("the selection takes the new records, loses what has left and keeps what is yet to come", () => {
  const [stays, leaves, comes] = [sampleNote("stays"), sampleNote("leaves"), sampleNote("comes")];
  const renamed = sampleNote("stays", { title: "renamed" });
  expect(followSelection([comes, leaves, stays], [stays, leaves], [renamed])).toEqual([comes, renamed]);
});

describe("marks", () => {
  test.each([
    { markers: ["Red*Blue", "Blue"], common: ["Blue"] },
    { markers: ["Red*Blue", "Blue*Red"], common: ["Red", "Blue"] },
    { markers: ["Red*Blue", ""], common: [] },
  ])("common to $markers are $common", ({ markers, common }) => {
    expect(commonMarks(markers.map((own) => ({ markers: own })))).toEqual(common);
  });

  test.each([
    ["", true, "Green"],
    ["Green*Red", true, "Red*Green"],
    ["Green*Red", false, "Red"],
    ["Green", false, ""],
  ])("%j with Green set to %s are %j", (markers, present, changed) => {
    expect(changeMark({ markers }, "Green", present)).toBe(changed);
  });
});
