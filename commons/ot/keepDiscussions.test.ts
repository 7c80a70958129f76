/*
 * Checks on which block a comment thread ends up when one person writes in it while another
 * changes or deletes the text it is about. The table's cases make two operations on one small
 * note, merge them with either coming first, and apply what `keepDiscussions` returns on top of
 * the merge. The next test takes a thread through `takeBack` as a move is undone, and the last one
 * measures how the time grows with the number of threads.
 */
import { expect, test } from "vitest";
import { measureGrowth } from "../../base/testing/measureGrowth.ts";
import type { CommentData, DocBlock, DocData } from "../doc/DocData.ts";
import { deleteBlockOp, editTextOp, insertBlockOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { invertOp } from "./invertOp.ts";
import { keepDiscussions } from "./keepDiscussions.ts";
import { takeBack } from "./takeBack.ts";

const text = (id: string, insert: string, attributes?: object) =>
  ({ id, type: "text", text: [{ insert, ...(attributes && { attributes }) }] }) as DocBlock;
/**
 * Without a `groupId` the comment begins a thread of its own, while `said("answer", "old")` adds
 * to the thread "old".
 */
const said = (id: string, groupId = id) => ({ id, groupId }) as CommentData;

/**
 * `_seen` bears the mark of "old", whereas "begun" has a comment but no mark anywhere, so marking
 * words with it later counts as news.
 */
const base: DocData = {
  blocks: [
    text("_title", "title"),
    { id: "_code", type: "code", children: ["_lines"] },
    text("_seen", "two", { "comment-old": "old" }),
  ],
  _lines: [{ id: "_line", type: "code-line", text: [{ insert: "code" }] }],
  comments: { old: said("old"), begun: said("begun") },
};
const say = (comment: CommentData): DocOp => ["comments", comment.id, { i: comment as never }];
const mark = editTextOp("blocks", 2, [{ retain: 3, attributes: { "comment-new": "new" } }]);

// When `_seen` is deleted, the thread falls to the last block before it that the merge still has.
// That is `_code`, because `_line` is a code line and can't hold a thread.
test.each<{ name: string; saying: DocOp[]; deleting: DocOp[]; threads: Record<string, string[]> }>([
  {
    name: "begun about words that another deletes is about their block",
    saying: [say(said("new")), mark],
    deleting: [editTextOp("blocks", 2, [{ delete: 3 }])],
    threads: { _seen: ["new"] },
  },
  {
    name: "begun a moment before its words are marked is kept as well",
    saying: [editTextOp("blocks", 0, [{ retain: 5, attributes: { "comment-begun": "begun" } }])],
    deleting: [editTextOp("blocks", 0, [{ delete: 5 }])],
    threads: { _title: ["begun"] },
  },
  {
    name: "answered while another deletes its line is about what is above, which is no line of code",
    saying: [say(said("answer", "old"))],
    deleting: [deleteBlockOp("blocks", 2)],
    threads: { _code: ["old"] },
  },
  {
    name: "to which nobody adds anything goes with its words",
    saying: [editTextOp("blocks", 0, [{ insert: "the " }])],
    deleting: [deleteBlockOp("blocks", 2)],
    threads: {},
  },
  {
    name: "of one block meets another's there",
    saying: [say(said("new")), ["blocks", 0, "comments", { i: ["new"] }]],
    deleting: [say(said("other")), ["blocks", 0, "comments", { i: ["other"] }]],
    threads: { _title: ["new", "other"] },
  },
])("a discussion $name, whoever comes first", ({ saying, deleting, threads }) => {
  // In this callback `said` is the composed operation and hides the helper of the same name.
  const [said, deleted] = [composeOps(saying), composeOps(deleting)];
  for (const [mine, theirs] of [
    [said, deleted],
    [deleted, said],
  ] as const) {
    const branches = [DocType.apply(base, mine), DocType.apply(base, theirs)] as const;
    // Both operations were made for `base`, so `mine` must be transformed before it fits behind
    // `theirs`. The second round swaps them, and with them the "left" side.
    const merged = DocType.apply(branches[1], DocType.transform(mine, theirs, "left"));
    const { blocks } = DocType.apply(
      merged,
      keepDiscussions(base, branches, () => merged),
    );
    // Sorted, because the order of two threads on one block may depend on who came first. Blocks
    // without comments drop out, so `{}` means that no block holds a thread.
    const found = blocks.flatMap(({ id, comments }) => (comments ? [[id, comments.toSorted()]] : []));
    expect(Object.fromEntries(found)).toEqual(threads);
  }
});

test("a thread about a moved line goes back with it when the move is undone", () => {
  const move = composeOps([insertBlockOp("blocks", 3, text("_moved", "title")), deleteBlockOp("blocks", 0)]);
  const moved = DocType.apply(base, move);
  const [, , line] = moved.blocks;
  const written = editTextOp("blocks", 2, [{ insert: "new " }]);
  // The two versions of the line differ in `comments` alone, so the text written just before isn't
  // part of this change.
  const about = updateBlockOp("blocks", 2, line as DocBlock, { ...(line as DocBlock), comments: ["new"] });
  const since = composeOps([written, about, say(said("new"))]);
  const present = DocType.apply(moved, since);
  const undone = DocType.apply(present, takeBack(moved, invertOp(move, base), since, present).op);
  expect(undone.blocks[0]).toEqual({ ...text("_title", "new title"), comments: ["new"] });
});

test("thousands of comments whose words another deletes take time by their number", async () => {
  const keep = ({ length }: string) => {
    const ids = Array.from({ length }, (_, index) => `c${index}`);
    const comments = Object.fromEntries(ids.map((id) => [id, said(id)]));
    const blocks = ids.map((id) => text(`_${id}`, "word", { [`comment-${id}`]: id }));
    const [title] = base.blocks as [DocBlock];
    // None of the marked blocks is in the merge, so the title has to take in every thread.
    const kept = keepDiscussions({ blocks: [title], comments: {} }, [{ blocks, comments }], () => ({
      blocks: [title],
      comments,
    }));
    // Null would mean that no thread was brought back, and the measured time would then say
    // nothing.
    expect(kept).not.toBeNull();
  };
  expect(await measureGrowth(keep, "x", 1000)).toBeLessThan(4);
});
