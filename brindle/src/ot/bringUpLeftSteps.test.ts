import { expect, test } from "vitest";
import { composeOps, deleteBlockOp, editTextOp, insertBlockOp } from "../../../commons/index.ts";
import type { DocBlock, DocData, DocOp } from "../../../commons/index.ts";
import type { AuthConnection } from "./AuthConnection.ts";
import { bringUpLeftSteps, LEFT_TOO_LATE } from "./bringUpLeftSteps.ts";
import { applyRecord, OTHER_HISTORY } from "./offline/merge.ts";
import { applySteps } from "./offline/steps.ts";
import type { OpRecord, WriteId } from "./service/records.ts";

const line = (id: string): DocBlock => ({ id, type: "text", text: [{ insert: id }] });
const base: DocData = { blocks: [line("first")], comments: {} };

interface Example {
  name: string;
  sentTo: number;
  sentAs?: WriteId;
  baseMark?: string;
  others?: DocOp;
  lines: string[];
  reasons: string[];
}

test.each<Example>([
  { name: "follow the line", sentTo: 0, lines: ["my own", "theirs", "first"], reasons: [] },
  {
    name: "follow the line when somebody has moved it since",
    sentTo: 0,
    others: composeOps([deleteBlockOp("blocks", 0), insertBlockOp("blocks", 2, { ...line("own"), id: "moved" })]),
    lines: ["theirs", "first", "my own"],
    reasons: [],
  },
  {
    name: "are set aside, and hit no other line, when that page has sent it to another place",
    sentTo: 1,
    lines: ["theirs", "own", "first"],
    reasons: [LEFT_TOO_LATE],
  },
  {
    name: "are set aside, and bring no line a second time, when a third page has sent it",
    sentTo: 0,
    sentAs: { src: "third", seq: 7 },
    lines: ["own", "theirs", "first"],
    reasons: [LEFT_TOO_LATE],
  },
  {
    name: "are set aside when the server came back from a backup and has gone on from another document",
    sentTo: 0,
    baseMark: "of another one",
    lines: ["own", "theirs", "first"],
    reasons: [OTHER_HISTORY],
  },
])("edits that a closed page has left in the line of an open one $name", async (example) => {
  const { sentTo, sentAs = { src: "open", seq: 1 }, baseMark, others, lines, reasons } = example;
  const history: OpRecord[] = [
    { v: 1, src: "other", seq: 1, op: insertBlockOp("blocks", 0, line("theirs")) },
    { v: 2, ...sentAs, op: insertBlockOp("blocks", sentTo, line("own")) },
    ...(others ? [{ v: 3, src: "other", seq: 2, op: others }] : []),
  ];
  const link = { getVersion: () => Promise.resolve(base), getOps: () => Promise.resolve(history) };
  const steps = [
    { src: "open", seq: 1, data: insertBlockOp("blocks", 0, line("own")) },
    { src: "closed", seq: 1, data: editTextOp("blocks", 0, [{ insert: "my " }]) },
  ];
  const toVer = history.length + 1;
  const given = { page: "closed", syncVer: 1, steps, stored: 1, baseMark };
  const left = await bringUpLeftSteps(link as unknown as AuthConnection, given, toVer);
  const result = applySteps(history.reduce(applyRecord, base) ?? null, left.steps);
  expect(result?.blocks.map(({ text }) => text?.[0]?.insert)).toEqual(lines);
  expect(left.setAside?.map(({ reason }) => reason)).toEqual(reasons);
});

test("a link that a closed page has left is set aside with its words when the server can't tell where they belong", async () => {
  const link = { getVersion: () => Promise.resolve(undefined), getOps: () => Promise.resolve([]) };
  const text = [
    { insert: "see " },
    { insert: " ", attributes: { box: true, type: "link", id: "_link", name: "Plan" } },
  ];
  const steps = [{ src: "closed", seq: 1, data: editTextOp("blocks", 0, [{ retain: 5 }, ...text]) }];
  const left = await bringUpLeftSteps(link as unknown as AuthConnection, { page: "closed", syncVer: 1, steps }, 1);
  expect(left.setAside?.map(({ data }) => data.blocks.map((block) => block.text))).toEqual([[text]]);
});
