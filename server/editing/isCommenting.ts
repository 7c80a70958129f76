import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type { DocData } from "../../commons/index.ts";

const MAX_COMMENT_CHARS = 100_000;

const commentSchema = z.looseObject({
  id: z.string(),
  groupId: z.string(),
  userId: z.string(),
  displayName: z.string(),
  abstract: z.string(),
  created: z.number(),
  modified: z.number(),
  blocks: z.array(z.looseObject({ id: z.string(), type: z.string() })),
});

type Fields = Record<string, unknown>;
/** Whether the marks of this thread are the user's to set and to remove. */
type MayMark = (groupId: unknown) => boolean;

function isRecord(value: unknown): value is Fields {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function keysOf(a: object, b: object): string[] {
  return [...new Set([...Object.keys(a), ...Object.keys(b)])];
}

/** A text as a list of stretches with their formats, however its marks had cut it into runs. */
function textWithoutMarks(text: unknown[], mayMark: MayMark): unknown[] {
  const stretches: { insert: string; format: Fields }[] = [];
  for (const run of text) {
    if (!isRecord(run) || typeof run.insert !== "string") return text;
    const attributes = Object.entries(isRecord(run.attributes) ? run.attributes : {});
    const isFreeMark = ([key, id]: [string, unknown]) =>
      (key === "commentId" || key.startsWith("comment-")) && mayMark(id);
    const format = Object.fromEntries(attributes.filter((entry) => !isFreeMark(entry)));
    const last = stretches.at(-1);
    if (last && isDeepStrictEqual(last.format, format)) last.insert += run.insert;
    else if (run.insert) stretches.push({ insert: run.insert, format });
  }
  return stretches;
}

/** Of a block, or of its embed's data, where each picture has a list of its own. */
function withoutMarks(fields: unknown, mayMark: MayMark): unknown {
  if (!isRecord(fields)) return fields;
  return Object.fromEntries(
    Object.entries(fields).flatMap(([key, value]) => {
      if (key === "embedData") return [[key, withoutMarks(value, mayMark)]];
      if (!Array.isArray(value)) return [[key, value]];
      if (key === "text") return [[key, textWithoutMarks(value, mayMark)]];
      if (key !== "comments" && !key.endsWith("_comments")) return [[key, value]];
      const others = value.filter((id) => !mayMark(id));
      return others.length > 0 ? [[key, others]] : [];
    }),
  );
}

function isOwnChange(id: string, before: unknown, after: unknown, userId: string): boolean {
  if (before !== undefined && !(isRecord(before) && before.userId === userId)) return false;
  if (after === undefined) return true;
  const comment = commentSchema.safeParse(after).data;
  return comment?.id === id && comment.userId === userId && JSON.stringify(after).length <= MAX_COMMENT_CHARS;
}

/** Whether a write did no more than comment: it touched the user's own comments and the marks of their threads. */
export function isCommenting(before: DocData | undefined, after: DocData | undefined, userId: string): boolean {
  if (!before || !after || !isRecord(after.comments)) return false;
  const [old, now] = [before.comments ?? {}, after.comments];
  if (!keysOf(old, now).every((id) => old[id] === now[id] || isOwnChange(id, old[id], now[id], userId))) return false;

  const mayMark: MayMark = (groupId) => {
    const thread = Object.values(now).filter((comment) => comment.groupId === groupId);
    const first = thread.find(({ id }) => id === groupId);
    return typeof groupId === "string" && (first ? [first] : thread).every((comment) => comment.userId === userId);
  };
  // What an operation leaves alone is the same object afterwards.
  const isSameBlock = (a: unknown, b: unknown) =>
    a === b || isDeepStrictEqual(withoutMarks(a, mayMark), withoutMarks(b, mayMark));
  return keysOf(before, after).every((key) => {
    const [a, b] = [before[key], after[key]];
    if (key === "comments" || a === b) return true;
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false;
    return a.every((block, index) => isSameBlock(block, b[index]));
  });
}
