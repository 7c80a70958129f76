import { expect, test } from "vitest";
import { type DocData, type DocOp, DocType, editTextOp } from "../../commons/index.ts";
import { isCommenting } from "./isCommenting.ts";

const commentBy = (userId: string, id: string, groupId = id) => ({
  id,
  groupId,
  userId,
  displayName: userId,
  avatarUrl: "",
  abstract: "",
  created: 1,
  modified: 1,
  blocks: [],
  comments: {},
});
const doc: DocData = {
  blocks: [
    { id: "_t", type: "text", text: [{ insert: "text", attributes: { "comment-ann": "ann" } }] },
    { id: "_i", type: "embed", embedType: "image", embedData: { src: "a.png" } },
  ],
  comments: { ann: commentBy("ann", "ann"), own: commentBy("me", "own") },
};
const format = (attributes: Record<string, unknown>) => editTextOp("blocks", 0, [{ retain: 2, attributes }]);

test.each<[string, boolean, DocOp]>([
  ["a reply", true, ["comments", "new", { i: commentBy("me", "new", "ann") }]],
  ["deleting an own comment", true, ["comments", "own", { r: true }]],
  ["marking text", true, format({ "comment-own": "own" })],
  ["marking a block", true, ["blocks", 0, "comments", { i: ["own"] }]],
  ["marking a picture", true, ["blocks", 1, "embedData", "abc_comments", { i: ["own"] }]],
  ["typing", false, editTextOp("blocks", 0, [{ insert: "x" }])],
  ["formatting", false, format({ "style-bold": true })],
  ["changing a picture", false, ["blocks", 1, "embedData", "src", { r: true, i: "b.png" }]],
  ["deleting a block", false, ["blocks", 1, { r: true }]],
  ["adding a container", false, ["_new", { i: [] }]],
  ["writing in another's name", false, ["comments", "new", { i: commentBy("ann", "new") }]],
  ["taking over another's comment", false, ["comments", "ann", { r: true, i: commentBy("me", "ann") }]],
  ["deleting another's comment", false, ["comments", "ann", { r: true }]],
  ["unmarking another's thread", false, format({ "comment-ann": null })],
  ["a record that is no comment", false, ["comments", "new", { i: null }]],
])("%s: %s", (_name, isAllowed, op) => {
  expect(isCommenting(doc, DocType.apply(doc, op), "me")).toBe(isAllowed);
});
