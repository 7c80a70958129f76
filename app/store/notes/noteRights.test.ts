import { expect, test } from "vitest";
import { canEditNote, canMoveNotes } from "./noteRights.ts";

const account = { userId: "ann" };
const own = { owner: "ann" };
const foreign = { owner: "bob" };

test.each([
  { role: "an editor", kb: { canEdit: true, userGroup: 50 }, may: [true, true] },
  { role: "an author", kb: { canEdit: false, userGroup: 100 }, may: [true, false] },
  { role: "a reader", kb: { canEdit: false, userGroup: 1000 }, may: [false, false] },
  { role: "somebody without a role", kb: { canEdit: false, userGroup: undefined }, may: [false, false] },
])("what $role may do with own and foreign notes", ({ kb, may }) => {
  expect([canEditNote(own, kb, account), canEditNote(foreign, kb, account)]).toEqual(may);
  expect([canMoveNotes([own], kb, account), canMoveNotes([own, foreign], kb, account)]).toEqual(may);
});
