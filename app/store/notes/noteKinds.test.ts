import { expect, test } from "vitest";
import { extractNoteTitle, getNoteType, NoteType } from "./noteKinds.ts";

test.each([
  ["collaboration/md", "Plan.md", NoteType.Collaboration],
  ["lite/markdown", "Plan", NoteType.LiteMarkdown],
  ["lite", "Plan.md", NoteType.LiteMarkdown],
  ["lite", "Plan", NoteType.Normal],
  ["note/ma", "Plan", NoteType.NormalMarkdown],
  [undefined, "Plan.MD@home", NoteType.NormalMarkdown],
  ["OUTLINE", "Plan.md", NoteType.Outline],
  ["", "About README.md files", NoteType.Normal],
  ["handwriting", "Plan.mj", NoteType.Handwriting],
  ["", "Formulas.MJ draft", NoteType.MathJax],
  ["", "Formulasmj", NoteType.Normal],
])("the kind of a note of type %s titled %s", (type, title, kind) => {
  expect(getNoteType({ type, title })).toBe(kind);
});

test.each([
  ["", "Notes.md", "Notes"],
  ["lite/markdown", "a.md b.md", "a.md b"],
  ["", "x.md@home", "x"],
  ["", "Fix the README.md file today", "Fix the README.md file today"],
  ["collaboration", "Fix the README.md", "Fix the README.md"],
  ["outline", "Todo.md", "Todo.md"],
])("of a note of type %s the title %s shows as %s", (type, title, shown) => {
  expect(extractNoteTitle({ type, title })).toBe(shown);
});
