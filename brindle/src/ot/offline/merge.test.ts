import { describe, expect, test } from "vitest";
import {
  composeOps,
  deleteBlockOp,
  DocType,
  editTextOp,
  fingerprintOf,
  insertBlockOp,
  insertContainerOp,
  toPlainText,
  type DocData,
  type DocOp,
  type TextOp,
} from "../../../../commons/index.ts";
import type { OpRecord } from "../service/records.ts";
import { mergeWithServer, type CopyState, type MergeInput } from "./merge.ts";
import { applySteps, creationOf, type Step } from "./steps.ts";

const docOf = (...texts: string[]): DocData => ({
  blocks: texts.map((insert, index) => ({ id: `_${index}`, type: "text", text: [{ insert }] })),
  comments: {},
});
const LINE = { type: "text", text: [{ insert: "base" }] };
const typing = (insert: string, index = 0) => editTextOp("blocks", index, [{ insert }]);
const textsOf = (doc: DocData | null) => doc?.blocks.map((block) => toPlainText(block.text ?? [])).join("|");
const creation = (doc: DocData) => ({ create: { type: DocType.uri, data: doc } });
const saying = (id: string): DocOp => ["comments", id, { i: { id, groupId: id } }];
const SENT = { src: "me", seq: 1 };

/** Our copy of a document that was `base` at version 5. */
function copyOf(steps: Step[], base: DocData | null = docOf("base"), syncVer = 5): CopyState {
  return { data: applySteps(base, steps), syncVer, steps };
}

function serverAt(data: DocData | null, writes: Omit<OpRecord, "v">[], from = 5): MergeInput {
  return {
    head: { v: from + writes.length, data },
    askedAtVer: from,
    history: writes.map((write, index) => ({ ...write, v: from + index })),
  };
}

describe("the merge", () => {
  test.each([
    {
      name: "sends edits as they are when nobody else wrote",
      copy: copyOf([{ data: typing("mine ") }]),
      server: serverAt(docOf("base"), []),
      shows: "mine base",
      left: 1,
    },
    {
      name: "moves edits behind the others'",
      copy: copyOf([{ data: typing("b ") }, { data: typing("a ") }]),
      server: serverAt(docOf("theirs base"), [{ op: typing("theirs ") }]),
      shows: "theirs a b base",
      left: 2,
    },
    {
      name: "knows an edit whose answer was lost, and keeps the ones after it",
      copy: copyOf([{ data: typing("1 "), ...SENT }, { data: typing("2 ") }]),
      server: serverAt(docOf("1 base"), [{ op: typing("1 "), ...SENT }]),
      shows: "2 1 base",
      left: 1,
    },
    {
      name: "does not take our own creation for somebody else's",
      copy: copyOf([{ data: creationOf(docOf("new")), ...SENT }, { data: typing("a ") }], null, 0),
      server: serverAt(docOf("new"), [{ ...creation(docOf("new")), ...SENT }], 0),
      shows: "a new",
      left: 1,
    },
    {
      name: "keeps our words when somebody deletes their line as soon as our document is there",
      copy: copyOf([{ data: creationOf(docOf("new")), ...SENT }, { data: typing("my words. ") }], null, 0),
      server: {
        ...serverAt(docOf(), [{ ...creation(docOf("new")), ...SENT }, { op: deleteBlockOp("blocks", 0) }], 0),
        base: null,
      },
      shows: "my words. ",
      left: 2,
    },
    {
      name: "keeps our words when their line was moved before they arrived, and then deleted",
      copy: { ...copyOf([{ data: typing("mine "), ...SENT }], docOf("base", "rest")), base: docOf("base", "rest") },
      server: serverAt(DocType.apply(docOf("base", "rest"), deleteBlockOp("blocks", 0)), [
        { op: composeOps([deleteBlockOp("blocks", 0), insertBlockOp("blocks", 1, { ...LINE, id: "_moved" })]) },
        // The service brings no words along for a writer who has missed too much.
        { op: null, ...SENT },
        { op: deleteBlockOp("blocks", 1) },
      ]),
      shows: "rest|mine ",
      left: 1,
    },
    {
      name: "sets local work aside when the document was created anew",
      copy: copyOf([{ data: typing("mine ") }]),
      server: serverAt(docOf("restored"), [{ del: true }, creation(docOf("restored"))]),
      shows: "restored",
      left: 0,
      setAside: "mine base",
    },
    {
      name: "keeps no copy of what somebody went back from when we only deleted there",
      copy: copyOf([{ data: editTextOp("blocks", 0, [{ delete: 1 }]) }]),
      server: serverAt(docOf("restored"), [{ del: true }, creation(docOf("restored"))]),
      shows: "restored",
      left: 0,
    },
    {
      name: "takes along what we only said there, and keeps no copy either",
      copy: {
        ...copyOf([{ data: saying("a") }, { data: ["blocks", 0, "comments", { i: ["a"] }] }]),
        base: docOf("base"),
      },
      server: serverAt(docOf("restored"), [{ del: true }, creation(docOf("restored"))]),
      shows: "restored",
      left: 1,
    },
    {
      name: "sets aside what the service has refused",
      copy: copyOf([{ data: typing("mine "), ...SENT }, { data: typing("too, ") }]),
      server: { ...serverAt(docOf("base"), []), refused: SENT },
      shows: "base",
      left: 0,
      setAside: "too, mine base",
    },
    {
      name: "keeps no copy of refused text that the note has",
      copy: copyOf([{ data: typing("mine "), ...SENT }]),
      server: { ...serverAt(docOf("other", "mine base"), [{ op: typing("x") }]), refused: SENT },
      shows: "other|mine base",
      left: 0,
    },
    {
      name: "sets confirmed text aside when the server came back with an older document",
      copy: copyOf([], docOf("newest base"), 9),
      server: { ...serverAt(docOf("base"), []), askedAtVer: 9 },
      shows: "base",
      left: 0,
      setAside: "newest base",
    },
    {
      name: "sets our words aside when what differs in such a document was deleted there",
      copy: copyOf([{ data: typing("mine ") }], docOf("newest base", "rest")),
      server: {
        ...serverAt(DocType.apply(docOf("base", "rest"), deleteBlockOp("blocks", 0)), [
          { op: deleteBlockOp("blocks", 0) },
        ]),
        base: docOf("base", "rest"),
      },
      shows: "rest",
      left: 0,
      setAside: "mine newest base|rest",
    },
    {
      name: "deletes no line in such a document when we have deleted it without its new words",
      copy: { ...copyOf([{ data: deleteBlockOp("blocks", 0) }], docOf("base", "rest")), base: docOf("base", "rest") },
      server: { ...serverAt(docOf("their base", "rest"), []), base: docOf("their base", "rest") },
      shows: "their base|rest",
      left: 0,
    },
    {
      name: "deletes none there either when only the disk tells from which document we deleted it",
      copy: {
        ...copyOf([{ data: deleteBlockOp("blocks", 0) }], docOf("base", "rest")),
        baseMark: fingerprintOf(docOf("base", "rest")),
      },
      server: { ...serverAt(docOf("their base", "rest"), []), base: docOf("their base", "rest") },
      shows: "their base|rest",
      left: 0,
    },
    {
      name: "keeps our edits out of a document that has gone on from a backup",
      copy: copyOf([{ data: typing("mine ") }], docOf("newest base")),
      server: serverAt(docOf("theirs base"), [{ op: typing("theirs ") }]),
      shows: "theirs base",
      left: 0,
      setAside: "mine newest base",
    },
    {
      name: "sets confirmed text aside when the server has gone on from a backup for too long to read it all",
      copy: copyOf([], docOf("newest base")),
      server: { head: { v: 5000, data: docOf("theirs") }, askedAtVer: 5, history: [], base: docOf("base") },
      shows: "theirs",
      left: 0,
      setAside: "newest base",
    },
    {
      name: "sets our edits aside when they can't be led through the history, for the next try would fail as well",
      copy: copyOf([{ data: typing("mine ") }]),
      server: serverAt(docOf("base"), [{ op: insertContainerOp("_a", []) }, { op: insertContainerOp("_a", []) }]),
      shows: "base",
      left: 0,
      setAside: "mine base",
    },
    {
      name: "gives a server that came back without the document our copy",
      copy: copyOf([]),
      server: { ...serverAt(null, [], 0), askedAtVer: 5 },
      shows: "base",
      left: 1,
    },
    {
      name: "creates the document again from the last copy when the service has forgotten it",
      copy: copyOf([{ data: typing("mine ") }]),
      server: { ...serverAt(null, [], 0), askedAtVer: 5 },
      shows: "mine base",
      left: 1,
    },
    {
      name: "saves the edits of a copy whose snapshot cannot be read",
      copy: { data: null, syncVer: 5, steps: [{ data: typing("mine ") }] },
      server: serverAt(docOf("base"), []),
      shows: "mine base",
      left: 1,
    },
  ])("$name", ({ copy, server, shows, left, setAside }) => {
    const { state, setAside: given } = mergeWithServer(copy, server, true);
    expect([textsOf(state.data), state.steps.length, state.syncVer, given && textsOf(given.data)]).toEqual([
      shows,
      left,
      server.head.v,
      setAside,
    ]);
    expect(applySteps(server.head.data, state.steps)).toEqual(state.data);
  });

  test("keeps a sent edit alone and under its id, for a copy of it may still arrive", () => {
    const copy = copyOf([{ data: typing("1 "), ...SENT }, { data: typing("2 ") }]);
    const { steps } = mergeWithServer(copy, serverAt(docOf("x base"), [{ op: typing("x ") }]), true).state;
    expect(steps[0]).toEqual({ data: editTextOp("blocks", 0, [{ retain: 2 }, { insert: "1 " }]), ...SENT });
    expect(steps).toHaveLength(2);
  });

  test.each([
    {
      name: "a part of the history is missing",
      server: { ...serverAt(docOf("x y base"), [{ op: typing("y ") }, { op: typing("x ") }]), history: [] },
    },
    { name: "the document is deleted", server: serverAt(null, [{ del: true }]) },
  ])("ends early when $name", ({ server }) => {
    expect(() => mergeWithServer(copyOf([{ data: typing("mine ") }]), server, true)).toThrow(/incomplete|deleted/);
  });

  test("repairs the service's newer document instead of replacing it by our older one", () => {
    const damaged = docOf("one", "two");
    damaged.blocks[1]?.text?.push({ retain: 3 } as unknown as TextOp);
    const before = { data: typing("before ") };
    const copy = copyOf(
      [
        before,
        { data: { del: true } },
        { data: creationOf(DocType.apply(damaged, before.data)) },
        { data: typing("after ", 1) },
      ],
      damaged,
    );
    const server = serverAt(DocType.apply(damaged, typing("theirs ")), [{ op: typing("theirs ") }]);
    const { state, change } = mergeWithServer(copy, server, true);
    expect(textsOf(applySteps(server.head.data, state.steps))).toBe("theirs before one|after two");
    expect(change).toEqual(typing("theirs "));
  });
});
