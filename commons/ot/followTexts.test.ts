import { expect, test } from "vitest";
import type { DocBlock, DocData, TextChangeOp, TextOp } from "../doc/DocData.ts";
import { toPlainText } from "../text/richText.ts";
import { deleteBlockOp, editTextOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { followTexts } from "./followTexts.ts";
import { invertOp } from "./invertOp.ts";

const LINES = ["one", "two", "big three", ""];
let ids = 0;

const base: DocData = {
  blocks: LINES.map((insert, index) => ({ id: `_${index}`, type: "text", text: [{ insert }] })),
  comments: {},
};
const insert = (index: number, text: string) =>
  insertBlockOp("blocks", index, { id: `_new${++ids}`, type: "text", text: text ? [{ insert: text }] : [] });
const edit = (index: number, ...change: TextChangeOp[]) => editTextOp("blocks", index, change);
const remove = (index: number) => deleteBlockOp("blocks", index);

function meet(mine: DocOp, theirs: DocOp, from = base): DocData {
  const merging = DocType.transform(mine, theirs, "left");
  return DocType.apply(from, composeOps([theirs, merging, followTexts(from, mine, theirs, merging)]));
}

const read = ({ blocks }: DocData) => blocks.map(({ text }) => toPlainText(text ?? [])).join("|");

const moveUp = [insert(0, "two"), remove(2)];
const moveDown = [insert(3, "two"), remove(1)];
const join = [edit(0, { retain: 3 }, { insert: "two" }), remove(1)];
const split = [edit(1, { retain: 1 }, { delete: 2 }), insert(2, "wo")];

test.each<{ name: string; arranging: DocOp[]; writing: DocOp[]; lines: string }>([
  {
    name: "a move up",
    arranging: moveUp,
    writing: [edit(1, { retain: 3 }, { insert: "!" })],
    lines: "two!|one|big three|",
  },
  { name: "a move down", arranging: moveDown, writing: [edit(1, { insert: "the " })], lines: "one|big three|the two|" },
  {
    name: "a move below a new line that begins alike",
    arranging: [insert(0, "big three"), remove(3), insert(0, "big three hundred")],
    writing: [edit(2, { retain: 9 }, { insert: "!" })],
    lines: "big three hundred|big three!|one|two|",
  },
  {
    name: "a move that is undone",
    arranging: [
      ...moveUp,
      insertBlockOp("blocks", 2, { id: "_1", type: "text", text: [{ insert: "two" }] }),
      remove(0),
    ],
    writing: [edit(1, { retain: 3 }, { insert: "!" })],
    lines: "one|two!|big three|",
  },
  {
    name: "a move by somebody who then writes there too",
    arranging: [...moveUp, edit(0, { insert: "my " })],
    writing: [edit(1, { retain: 3 }, { insert: "!" })],
    lines: "my two!|one|big three|",
  },
  {
    name: "a move and a split after it",
    arranging: [insert(0, "big three"), remove(3), edit(0, { retain: 4 }, { delete: 5 }), insert(1, "three")],
    writing: [edit(2, { insert: "the " }), edit(2, { retain: 13 }, { insert: "!" })],
    lines: "the big |three!|one|two|",
  },
  { name: "a join", arranging: join, writing: [edit(1, { retain: 1 }, { insert: "-" })], lines: "onet-wo|big three|" },
  {
    name: "a join with a line in which somebody writes as well",
    arranging: join,
    writing: [edit(0, { insert: "No " }), edit(1, { retain: 3 }, { insert: "!" })],
    lines: "No onetwo!|big three|",
  },
  {
    name: "a join that is undone",
    arranging: [...join, invertOp(composeOps(join), base)],
    writing: [edit(1, { retain: 3 }, { insert: "!" })],
    lines: "one|two!|big three|",
  },
  {
    name: "a split",
    arranging: split,
    writing: [edit(1, { insert: "a " }), edit(1, { retain: 5 }, { insert: "!" })],
    lines: "one|a t|wo!|big three|",
  },
  {
    name: "a move of a line from which somebody deletes",
    arranging: moveUp,
    writing: [edit(1, { retain: 2 }, { delete: 1 })],
    lines: "tw|one|big three|",
  },
  {
    name: "a deletion, which stays one for what only mends a word,",
    arranging: [remove(1)],
    writing: [edit(1, { insert: "x" })],
    lines: "one|big three|",
  },
  {
    name: "a move of a line that somebody writes anew",
    arranging: moveUp,
    writing: [edit(1, { insert: "7" }, { delete: 3 })],
    lines: "7|one|big three|",
  },
  {
    name: "a join with a line that somebody writes anew",
    arranging: join,
    writing: [edit(1, { insert: "7" }, { delete: 3 })],
    lines: "one7|big three|",
  },
  {
    name: "a deletion of a line that somebody writes anew, with words that stood there,",
    arranging: [remove(2)],
    writing: [edit(2, { delete: 9 }), edit(2, { insert: "big bang of three" })],
    lines: "one|two|big bang of three|",
  },
  {
    name: "a deletion, which stays one for a sign alone,",
    arranging: [remove(1)],
    writing: [edit(1, { retain: 3 }, { insert: " !" })],
    lines: "one|big three|",
  },
  {
    name: "a deletion of a line with a new short word",
    arranging: [remove(1)],
    writing: [edit(1, { insert: "ok, " })],
    lines: "one|ok, |big three|",
  },
  {
    name: "a deletion of a line with new words of a script without blanks",
    arranging: [remove(1)],
    writing: [edit(1, { retain: 3 }, { insert: "ですよ" })],
    lines: "one|ですよ|big three|",
  },
  {
    name: "a deletion of the empty line in which they are",
    arranging: [remove(3)],
    writing: [edit(3, { insert: "+1" })],
    lines: "one|two|big three|+1",
  },
  {
    name: "a deletion of the line in which they are",
    arranging: [remove(1)],
    writing: [edit(1, { retain: 3 }, { insert: " or more words" })],
    lines: "one|or more words|big three|",
  },
  {
    name: "a move of the empty line in which they are",
    arranging: [insert(0, ""), remove(4)],
    writing: [edit(3, { insert: "new words" })],
    lines: "|one|two|big three|new words",
  },
  {
    name: "a move of a line that is then emptied",
    arranging: [insert(0, "big three"), remove(3), edit(0, { delete: 9 })],
    writing: [edit(2, { insert: "new words, " })],
    lines: "|one|two|new words, |",
  },
  {
    name: "a split of a line whose last letter comes once more with what is written behind it",
    arranging: [edit(2, { retain: 4 }, { delete: 5 }), insert(3, "three")],
    writing: [edit(2, { retain: 8 }, { insert: "e " }, { delete: 1 })],
    lines: "one|two|big |three |",
  },
  {
    name: "a deletion of the last word, whose last letter comes once more with what is written behind it,",
    arranging: [edit(2, { retain: 3 }, { delete: 6 })],
    writing: [edit(2, { retain: 8 }, { insert: "e we go" }, { delete: 1 })],
    lines: "one|two|big we go|",
  },
  {
    name: "a deletion of a line that is split behind new words",
    arranging: [remove(1)],
    writing: [edit(1, { insert: "not" }, { delete: 3 }), insert(2, " two")],
    lines: "one|not| two|big three|",
  },
  {
    name: "a move of a line whose last word then goes on",
    arranging: [...moveUp, edit(0, { retain: 3 }, { insert: "fold, again" })],
    writing: [edit(1, { retain: 3 }, { insert: " more" })],
    lines: "twofold more, again|one|big three|",
  },
  {
    name: "a move of a line in which the last word was replaced",
    arranging: [insert(0, "big bang"), remove(3)],
    writing: [edit(2, { retain: 9 }, { insert: "!" })],
    lines: "big bang!|one|two|",
  },
  {
    name: "words that were deleted at a line's end while the same were typed elsewhere",
    arranging: [edit(1, { retain: 2 }, { delete: 1 }), edit(2, { retain: 9 }, { insert: " of us" })],
    writing: [edit(1, { retain: 3 }, { insert: "!" })],
    lines: "one|tw!|big three of us|",
  },
  {
    name: "a join with a line at whose start both add the same sign",
    arranging: [...join, edit(0, { insert: "!" })],
    writing: [edit(0, { insert: "!" })],
    lines: "!!onetwo|big three|",
  },
  {
    name: "a split before the blank behind which somebody deletes the rest",
    arranging: [edit(2, { retain: 3 }, { delete: 6 }), insert(3, " three")],
    writing: [edit(2, { retain: 4 }, { delete: 5 })],
    lines: "one|two|big |",
  },
  {
    name: "a split behind a word that somebody deletes as they join its line to another",
    arranging: [edit(2, { retain: 3 }, { delete: 6 }), insert(3, " three")],
    writing: [edit(1, { retain: 3 }, { insert: " three" }), remove(2)],
    lines: "one|two three|",
  },
  {
    name: "a word's way into the line above, to which somebody joins the rest,",
    arranging: [edit(1, { retain: 3 }, { insert: " big" }), edit(2, { delete: 4 })],
    writing: [edit(1, { retain: 3 }, { insert: "big three" }), remove(2)],
    lines: "one|two big three|",
  },
])("$name keeps others' words in their text, whoever comes first", ({ arranging, writing, lines }) => {
  const [moved, edited] = [composeOps(arranging), composeOps(writing)];
  for (const [mine, theirs] of [
    [moved, edited],
    [edited, moved],
  ] as const) {
    expect(read(meet(mine, theirs))).toBe(lines);
  }
});

test("a diagram's source has what both have written in it, without the picture of one side", () => {
  const draw = (mermaidText: string, src = "a.svg"): DocBlock => {
    return { id: "_drawing", type: "embed", embedType: "mermaid", embedData: { mermaidText, src } } as DocBlock;
  };
  const drawn = draw("graph TD\nA-->B");
  const from = DocType.apply(base, insertBlockOp("blocks", 1, drawn));
  const [mine, theirs] = [draw("graph LR\nA-->B", "b.svg"), draw("graph TD\nA-->B\nB-->C", "c.svg")].map((written) =>
    updateBlockOp("blocks", 1, drawn, written),
  ) as [DocOp, DocOp];
  for (const merged of [meet(mine, theirs, from), meet(theirs, mine, from)])
    expect(merged.blocks[1]?.embedData).toEqual({ mermaidText: "graph LR\nA-->B\nB-->C" });
});

test("a file that two have replaced is there in both versions, and once where both have saved the same", () => {
  const card = (src: string): DocBlock => {
    return { id: "_card", type: "embed", embedType: "office", embedData: { src, fileName: "plan.txt" } } as DocBlock;
  };
  const from = DocType.apply(base, insertBlockOp("blocks", 1, card("a")));
  const replace = (src: string) => updateBlockOp("blocks", 1, card("a"), card(src));
  const filesOf = ({ blocks }: DocData) =>
    blocks.flatMap(({ embedData }) => (embedData ? [embedData as Record<string, string>] : []));
  for (const merged of [meet(replace("b"), replace("c"), from), meet(replace("c"), replace("b"), from)]) {
    expect(filesOf(merged).map(({ fileName }) => fileName)).toEqual(["plan.txt", "plan (2).txt"]);
    expect(new Set(filesOf(merged).map(({ src }) => src))).toEqual(new Set(["b", "c"]));
  }
  expect(filesOf(meet(replace("b"), replace("b"), from))).toMatchObject([{ src: "b" }]);
  expect(filesOf(meet(replace("b"), null, from))).toMatchObject([{ src: "b" }]);
});

test("a line that one joins to another while somebody else moves it stands once, with the words of both", () => {
  const joining = composeOps([...join, edit(0, { retain: 6 }, { insert: ", mine" })]);
  const moving = composeOps([...moveUp, edit(0, { insert: "their " })]);
  expect(read(meet(joining, moving))).toBe("their two, mine|one|big three|");
  expect(read(meet(moving, joining))).toBe("one their two, mine|big three|");
});

test("a short line that one moves and extends stands once, whether another rewrites it or moves and extends it too", () => {
  const from = DocType.apply(base, edit(1, { insert: "5" }, { delete: 3 }));
  const up = composeOps([insert(0, "5"), remove(2), edit(0, { retain: 1 }, { insert: " kg" })]);
  const down = composeOps([insert(3, "5"), remove(1), edit(2, { insert: "ok " })]);
  const extendedFirst = composeOps([edit(1, { insert: "ok " }), insert(4, "ok 5"), remove(1)]);
  const rewriting = edit(1, { insert: "7" }, { delete: 1 });
  expect(read(meet(up, rewriting, from))).toBe("7 kg|one|big three|");
  expect(read(meet(rewriting, up, from))).toBe("7 kg|one|big three|");
  expect(read(meet(extendedFirst, rewriting, from))).toBe("one|big three||ok 7");
  expect(read(meet(rewriting, extendedFirst, from))).toBe("one|big three||ok 7");
  expect(read(meet(up, down, from))).toBe("one|big three|ok 5 kg|");
  expect(read(meet(down, up, from))).toBe("ok 5 kg|one|big three|");

  const sum = DocType.apply(base, edit(1, { insert: "7 + 8" }, { delete: 3 }));
  const completed = composeOps([insert(0, "7 + 8"), remove(2), edit(0, { retain: 2 }, { insert: "+ 1 " })]);
  const solved = edit(1, { retain: 5 }, { insert: " = 16" });
  expect(read(meet(completed, solved, sum))).toBe("7 + 1 + 8 = 16|one|big three|");
  expect(read(meet(solved, completed, sum))).toBe("7 + 1 + 8 = 16|one|big three|");
});

test("what others write in a short line that goes tears no new word that begins like it", () => {
  const from = DocType.apply(base, edit(1, { insert: "to" }, { delete: 3 }));
  const writing = edit(1, { retain: 2 }, { insert: " Bern" });
  for (const [arranging, lines] of [
    [composeOps([insert(0, "today we go"), remove(2)]), "today we go|one|Bern|big three|"],
    [composeOps([edit(0, { retain: 3 }, { insert: " tomorrow" }), remove(1)]), "one tomorrow|Bern|big three|"],
  ] as const) {
    expect(read(meet(arranging, writing, from))).toBe(lines);
    expect(read(meet(writing, arranging, from))).toBe(lines);
  }
});

test.each([
  ["tea", "teapot"],
  ["Lunch 25", "Lunch 250"],
  ["Call Ann", "Call Anna tomorrow"],
  ["Call Ann", "Call Tom"],
])("what others write in %j, which goes, tears no new line %j", (short, long) => {
  const from = DocType.apply(base, edit(1, { insert: short }, { delete: 3 }));
  const writing = edit(1, { retain: short.length }, { insert: " Bern" });
  for (const [arranging, lines] of [
    [[insert(0, ""), edit(0, { insert: long }), remove(2)], `${long}|one|Bern|big three|`],
    [[edit(3, { insert: long }), remove(1)], `one|Bern|big three|${long}`],
  ] as const) {
    expect(read(meet(composeOps(arranging), writing, from))).toBe(lines);
    expect(read(meet(writing, composeOps(arranging), from))).toBe(lines);
  }
});

test("a word that one cuts out of a text with others, and types anew below, stays when somebody else erases it above", () => {
  const from = DocType.apply(base, edit(1, { insert: "buy some milk for Bob" }, { delete: 3 }));
  const retyping = composeOps([edit(1, { retain: 3 }, { delete: 10 }), insert(2, "milk")]);
  const erasing = edit(1, { retain: 8 }, { delete: 5 });
  expect(read(meet(retyping, erasing, from))).toBe("one|buy for Bob|milk|big three|");
  expect(read(meet(erasing, retyping, from))).toBe("one|buy for Bob|milk|big three|");
});

test("words that two people save at once, when both have removed or moved their line, stand once", () => {
  const writing = edit(1, { retain: 3 }, { insert: " 25" });
  const written = DocType.apply(base, writing);
  const save = (arranging: DocOp) => {
    const merging = DocType.transform(arranging, writing, "left");
    return composeOps([merging, followTexts(base, arranging, writing, merging)]);
  };
  expect(read(meet(save(remove(1)), save(remove(1)), written))).toBe("one|25|big three|");
  const [move, otherMove] = [insert(0, "two"), insert(0, "two")].map((copy) => composeOps([copy, remove(2)]));
  expect(read(meet(save(move ?? null), save(otherMove ?? null), written))).toBe("two 25|one|big three|");
});

test("a short line that one joins to the one above has the text that somebody else gives it, also when more is written there", () => {
  const blocks = ["Bread", "12"].map((text, index) => ({ id: `_${index}`, type: "text", text: [{ insert: text }] }));
  const joining = [edit(0, { retain: 5 }, { insert: " 12" }), remove(1)];
  const extending = [...joining, edit(0, { retain: 8 }, { insert: " kg" })];
  const correcting = edit(1, { insert: "34" }, { delete: 2 });
  for (const [arranging, line] of [
    [composeOps(joining), "Bread 34"],
    [composeOps(extending), "Bread 34 kg"],
  ] as const) {
    expect(read(meet(arranging, correcting, { blocks, comments: {} }))).toBe(line);
    expect(read(meet(correcting, arranging, { blocks, comments: {} }))).toBe(line);
  }
});

test("an empty list item that one moves while another fills it has the text, unless it may have been another one", () => {
  const item = (id: string): DocBlock => ({ id, type: "list", level: 1, checkbox: "unchecked", text: [] });
  const from = { blocks: [item("_item"), ...base.blocks], comments: {} };
  const moving = [deleteBlockOp("blocks", 0), insertBlockOp("blocks", 1, item("_copy"))];
  const filling = edit(0, { insert: "7" });
  for (const [arranging, lines] of [
    [composeOps(moving), "one|7|two|big three|"],
    [composeOps([...moving, insertBlockOp("blocks", 3, item("_other"))]), "7|one||two||big three|"],
  ] as const) {
    expect(read(meet(arranging, filling, from))).toBe(lines);
    expect(read(meet(filling, arranging, from))).toBe(lines);
  }
});

test.each([
  ["Call the bank about the invoice", "Pay the rent"],
  ["Call the bank about the invoice", "Call the doctor about the door"],
  ["Call the plumbers", "Call the plumber today"],
  ["Call the bank.", "Pay the rent."],
])("two who write over one line, %j and %j, both find their words there", (one, other) => {
  const text = "Call the plumber about the boiler";
  const from = DocType.apply(base, edit(1, { insert: text }, { delete: 3 }));
  const [writing, otherWriting] = [one, other].map((words) =>
    composeOps([edit(1, { delete: text.length }), edit(1, { insert: words })]),
  ) as [DocOp, DocOp];
  expect(read(meet(writing, otherWriting, from))).toBe(`one|${other} ${one}|big three|`);
  expect(read(meet(otherWriting, writing, from))).toBe(`one|${one} ${other}|big three|`);
  // Who has taken their change back doesn't bring the old text back.
  const back = composeOps([writing, invertOp(writing, from)]);
  expect(read(meet(back, otherWriting, from))).toBe(`one|${other}|big three|`);
  expect(read(meet(otherWriting, back, from))).toBe(`one|${other}|big three|`);
});

test("a new line that shares words with another stays whole when both people take that one away", () => {
  const [old, added] = ["Send the invoice to Miller", "Send the offer to Miller"];
  const from = DocType.apply(base, edit(1, { insert: old }, { delete: 3 }));
  const clearing = edit(1, { delete: old.length });
  const adding = composeOps([insert(2, ""), edit(2, { insert: added }), clearing]);
  for (const [removing, line] of [
    [clearing, ""],
    [edit(1, { insert: "Pay the rent" }, { delete: old.length }), "Pay the rent"],
  ] as const) {
    expect(read(meet(adding, removing, from))).toBe(`one|${line}|${added}|big three|`);
    expect(read(meet(removing, adding, from))).toBe(`one|${line}|${added}|big three|`);
  }
});

test("of two sentences with words in common, one that is deleted stays away when somebody writes into the other", () => {
  const [gone, kept] = ["Ask Ann about the door. ", "Call Tom about the door"];
  const from = DocType.apply(base, edit(1, { insert: gone + kept }, { delete: 3 }));
  const arranging = composeOps([remove(1), insert(1, kept)]);
  const writing = edit(1, { retain: gone.length }, { insert: "now " });
  for (const merged of [meet(writing, arranging, from), meet(arranging, writing, from)])
    expect(read(merged)).toBe(`one|now ${kept}|big three|`);
});

test("the same words stand twice when two people write them", () => {
  const adding = () => composeOps([edit(3, { insert: "Tea" }), insert(4, "Lunch 25")]);
  expect(read(meet(adding(), adding()))).toBe("one|two|big three|TeaTea|Lunch 25|Lunch 25");
});

test("a link alone has a line of its own when somebody removes the one in which it was put, and moves with its line", () => {
  const link = { insert: " ", attributes: { box: true, type: "link", id: "_link", name: "Plan" } };
  const linking = edit(3, link);
  const linked = DocType.apply(base, linking);
  const copy: DocBlock = { id: "_copy", type: "text", text: [link] };
  const cases: [DocOp, DocOp, DocData][] = [
    [linking, remove(3), base],
    [edit(3, { insert: "see " }), composeOps([remove(3), insertBlockOp("blocks", 0, copy)]), linked],
  ];
  for (const [one, other, from] of cases)
    for (const merged of [meet(one, other, from), meet(other, one, from)])
      expect(merged.blocks.filter(({ text = [] }) => text.some(({ attributes }) => attributes?.name))).toHaveLength(1);
});

test("who writes on behind a blank goes on in the new line when somebody splits theirs before that blank", () => {
  const from = DocType.apply(base, edit(1, { retain: 3 }, { insert: " " }));
  const splitting = composeOps([edit(1, { retain: 3 }, { delete: 1 }), insert(2, " ")]);
  const writing = edit(1, { retain: 3 }, { insert: " more" }, { delete: 1 });
  expect(read(meet(splitting, writing, from))).toBe("one|two| more|big three|");
  expect(read(meet(writing, splitting, from))).toBe("one|two| more|big three|");
});

test("a line that two people split at once is split once, also when a third has written on at its end", () => {
  const joined = DocType.apply(base, edit(2, { insert: "all " }, { retain: 9 }, { insert: " of us" }));
  const split = composeOps([edit(2, { retain: 4 }, { delete: 9 }), insert(3, "big three")]);
  const splitAndWritten = composeOps([split, edit(3, { retain: 9 }, { insert: "!" })]);
  expect(read(meet(split, splitAndWritten, joined))).toBe("one|two|all  of us|big three!|");
  expect(read(meet(splitAndWritten, split, joined))).toBe("one|two|all  of us|big three!|");
});

test.each([" Friday", " at 7", " 周五", " Friday, "])(
  "%j, which one erases, leaves no letter when its writer goes on behind it and presses Enter",
  (word) => {
    const [start, rest, more] = ["We meet on", " in town.", " may"];
    const from = DocType.apply(base, edit(1, { insert: start + word + rest }, { delete: 3 }));
    const end = start.length + word.length;
    const writing = composeOps([
      // A letter that follows one of the same writer comes with that (`repeatLetter`).
      ...Array.from(more, (letter, index) => {
        const last = (word + more).charAt(word.length + index - 1);
        return edit(1, { retain: end + index - 1 }, { insert: last + letter }, { delete: 1 });
      }),
      edit(1, { retain: end + more.length }, { delete: rest.length }),
      insert(2, rest),
    ]);
    const erasing = edit(1, { retain: start.length }, { delete: word.length });
    for (const merged of [meet(writing, erasing, from), meet(erasing, writing, from)])
      expect(read(merged)).toBe(`one|${start}${more}|${rest}|big three|`);
  },
);

test("a line that one splits over two others while somebody else moves it stands once, and costs no line between", () => {
  const splitting = [edit(0, { insert: "big " }, { delete: 3 }), insert(1, "three"), remove(3)];
  const moving = [insert(0, "big three"), remove(3)];
  expect(read(meet(composeOps(splitting), composeOps(moving)))).toBe("big |three|two|");
});

test("words that stood twice stay once when two people take one of them out, and somebody splits the other line", () => {
  const lines = ["one two three", "big two three"].map((text, index) => ({
    id: `_${index}`,
    type: "text",
    text: [{ insert: text }],
  }));
  const joining = composeOps([edit(1, { insert: "one " }), remove(0)]);
  const splitting = composeOps([remove(0), edit(0, { retain: 4 }, { delete: 9 }), insert(1, "two three")]);
  for (const [mine, theirs] of [
    [joining, splitting],
    [splitting, joining],
  ] as const) {
    expect(read(meet(mine, theirs, { blocks: lines, comments: {} }))).toBe("one big |two three");
  }
});

test("two lines that two people join the other way round become one", () => {
  const join = composeOps([edit(1, { retain: 3 }, { insert: " big three" }), remove(2)]);
  const otherJoin = composeOps([edit(2, { retain: 9 }, { insert: " two" }), remove(1)]);
  expect(read(meet(join, otherJoin))).toBe("one|two big three |");
  expect(read(meet(otherJoin, join))).toBe("one|big three two |");
});

test("a comment on a line goes along when somebody else moves it", () => {
  const commenting: DocOp = ["blocks", 1, "comments", { i: ["hi"] }];
  const moving = composeOps(moveUp);
  for (const [mine, theirs] of [
    [moving, commenting],
    [commenting, moving],
  ] as const) {
    expect(meet(mine, theirs).blocks.map(({ comments }) => comments)).toEqual([
      ["hi"],
      undefined,
      undefined,
      undefined,
    ]);
  }
});

test("a comment on words goes along when their line is split while somebody else moves it", () => {
  const commenting = edit(2, { retain: 3, attributes: { "comment-hi": "hi" } });
  const splitting = composeOps([commenting, edit(2, { retain: 4 }, { delete: 5 }), insert(3, "three")]);
  const moving = composeOps([insert(0, "big three"), remove(3)]);
  for (const merged of [meet(moving, splitting), meet(splitting, moving)]) {
    const runs = merged.blocks.flatMap(({ text = [] }) => text);
    expect(runs.find(({ insert: words }) => words === "big")?.attributes).toEqual({ "comment-hi": "hi" });
  }
});

test("a box is never taken for a space, nor half of one for another", () => {
  const lineWith = (...text: TextOp[]) => [{ id: `_line${++ids}`, type: "text", text }];
  const breakWith = (id: string) => ({ insert: " ", attributes: { box: true, type: "br", id } });
  const from = { blocks: lineWith({ insert: "one" }, breakWith("_a"), { insert: "two" }), comments: {} };
  const replaceWith = (...text: TextOp[]) =>
    composeOps([deleteBlockOp("blocks", 0), insertBlockOp("blocks", 0, lineWith(...text)[0] as DocBlock)]);
  const rebuilt = replaceWith({ insert: "one" }, breakWith("_b"), { insert: "two" });
  const plain = replaceWith({ insert: "one two" });
  for (const merged of [meet(rebuilt, plain, from), meet(plain, rebuilt, from)]) {
    const formats = merged.blocks.flatMap(({ text = [] }) => text.map(({ attributes }) => attributes ?? {}));
    expect(formats.filter((format) => "id" in format !== "box" in format)).toEqual([]);
  }
});
