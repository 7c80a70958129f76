/*
 * Checks that a letter typed at the end of a text, sent together with the letter before it, gives
 * the same text as the plain insertion and can be reduced to that insertion again. It must also
 * keep its place when somebody else inserts at the same spot.
 */
import { expect, test } from "vitest";
import { RichTextType } from "../../../commons/index.ts";
import { repeatLetter, withoutRepeatedLetter } from "./repeatedLetter.ts";
import { RichTextDocument } from "./RichTextDocument.ts";
import { RichTextOperations } from "./RichTextOperations.ts";

test.each([
  { name: "plain", text: [{ insert: "oh" }], between: "ohX" },
  { name: "the first", text: [{ insert: "h" }], between: "hX" },
  { name: "bold", text: [{ insert: "o" }, { insert: "h", attributes: { "style-bold": true } }], between: "ohX" },
  { name: "two units long", text: [{ insert: "o😀" }], between: "o😀X" },
])("nothing comes between a letter that is $name and the next", ({ text, between }) => {
  const document = new RichTextDocument(text);
  const typed = RichTextOperations.createInsertOp(document.getLength(), "e");
  const sent = repeatLetter(document, typed);
  expect(RichTextType.apply(text, sent.ops)).toEqual(RichTextType.apply(text, typed.ops));
  expect(withoutRepeatedLetter(document, sent)).toEqual(typed);
  const others = RichTextOperations.createInsertOp(document.getLength(), "X");
  for (const side of ["left", "right"] as const) {
    const met = RichTextType.apply(
      RichTextType.apply(text, others.ops),
      RichTextType.transform(sent.ops, others.ops, side),
    );
    // For "oh" both sides must give "oheX": the "e" stays directly behind the "h", whichever side
    // wins the tie.
    expect(met.map(({ insert }) => insert).join("")).toBe(between.replace("X", "eX"));
  }
});
