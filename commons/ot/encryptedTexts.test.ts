import { expect, test } from "vitest";
import { measureGrowth } from "../../base/testing/measureGrowth.ts";
import type { DocBlock, DocData } from "../doc/DocData.ts";
import { DocType } from "./DocType.ts";
import { ENCRYPT_TEXT, keepPasswords } from "./encryptedTexts.ts";

function noteOf(blocks: string[], idOf: (index: number) => string, hasPassword: boolean): DocData {
  const write = (id: string, index: number) =>
    ({ id, type: "embed", embedType: ENCRYPT_TEXT, embedData: { id: idOf(index), hasPassword } }) as DocBlock;
  return { blocks: blocks.map(write), comments: {} };
}

test("a text that was moved keeps its password", () => {
  const after = noteOf(["c", "d"], (index) => `${1 - index}`, false);
  const kept = keepPasswords(noteOf(["a", "b"], String, true), () => after);
  expect(DocType.apply(after, kept).blocks).toMatchObject([
    { embedData: { hasPassword: true } },
    { embedData: { hasPassword: true } },
  ]);
});

test("thousands of copies of one text, of which half are deleted, take time by their number", async () => {
  const check = ({ length }: string) => {
    const ids = Array.from({ length }, (_, index) => `a${index}`);
    return keepPasswords(
      noteOf(ids, () => "one", true),
      () => noteOf(ids.slice(length / 2), () => "one", true),
    );
  };
  expect(await measureGrowth(check, "x", 5000)).toBeLessThan(4);
});
