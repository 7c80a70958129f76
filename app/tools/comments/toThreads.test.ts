import { expect, test } from "vitest";
import { toThreads } from "./toThreads.ts";

test("replies follow what they answer, newest first, and one without its parent still shows", () => {
  const parents = [null, 1, 1, 2, null, 99];
  const author = { kbGuid: "", docGuid: "", body: "", userGuid: "", userName: "" };
  const comments = parents.map((parentSN, index) => ({ ...author, sn: index + 1, parentSN, created: index }));
  const threads = toThreads(comments.toReversed()).map((thread) => thread.map(({ sn }) => sn));
  expect(threads).toEqual([[6], [5], [1, 3, 2, 4]]);
});
