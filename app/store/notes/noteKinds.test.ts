import { expect, test } from "vitest";
import { extractNoteTitle, getNoteType, NoteType } from "./noteKinds.ts";

test.each([
  ["collaboration/md", "Plan.md", NoteType.Collaboration],
  ["lite/markdown", "Plan", NoteType.LiteMarkdown],
  ["lite", "Plan.md", NoteType.LiteMarkdown],
  ["lite", "Plan", NoteType.Normal],
  ["note/ma", "Plan", NoteType.NormalMarkdown],
  [undefined, "Plan.MD@home", NoteType.NormalMarkdown],
  ["OUTLINE", "Plan", NoteType.Outline],
  ["handwriting", "Plan.mj", NoteType.Handwriting],
  ["", "Formulas.MJ draft", NoteType.MathJax],
  ["", "Formulasmj", NoteType.Normal],
])("the kind of a note of type %s titled %s", (type, title, kind) => {
  expect(getNoteType({ type, title })).toBe(kind);
});

test.each([
  ["Notes.md", "Notes"],
  ["a.md b.md", "a.md b"],
  ["x.md@home", "x"],
  [".md first", ".md first"],
  ["İİ.md b", "İİ"],
])("the title %s shows as %s", (title, shown) => {
  expect(extractNoteTitle(title)).toBe(shown);
});
