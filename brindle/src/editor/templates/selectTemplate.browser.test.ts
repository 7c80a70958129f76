import { expect, test, vi } from "vitest";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { clickOn, findShown } from "../../../testing/pointer.ts";
import { TEMPLATE_PLACEHOLDER } from "./templateCards.ts";

const templates = ["A", "B", "C", "D", "E", "F"].map((name) => ({ name, docId: name, thumbnailUrl: "data:,broken" }));

const shownNames = ({ editor }: TestEditor) =>
  [...editor.rootElement.querySelectorAll(".editor-template-card:not([hidden])")].map((card) => card.textContent);

test("the cards show while the note is empty and writable, and hand the choice to the host", async () => {
  const onApplyTemplate = vi.fn();
  const docTemplates = { templates, hideWhenReadOnly: true };
  const e = await openEditor(["# Title‸", ""], { docTemplates, callbacks: { onApplyTemplate } });
  const row = ["A", "B", "C", "D", "New template", "All templates"];
  await expect.poll(() => shownNames(e)).toEqual(row);
  await expect
    .poll(() => e.editor.rootElement.querySelector(".editor-template-thumb")?.getAttribute("src"))
    .toBe(TEMPLATE_PLACEHOLDER);

  await e.type("s");
  await clickOn(await findShown(".editor-template-card", "B"));
  expect(onApplyTemplate.mock.calls.map(([, template]) => template as unknown)).toEqual([templates[1]]);

  e.editor.setReadOnly(true);
  expect(shownNames(e)).toEqual([]);
  e.editor.setReadOnly(false);
  await expect.poll(() => shownNames(e)).toEqual(row);

  await e.select(1, 0);
  await e.type("x");
  expect(shownNames(e)).toEqual([]);
  await e.press("Backspace");
  await expect.poll(() => shownNames(e)).toEqual(row);
});

test("the row follows the editor's width and the host's list", async () => {
  const showTemplateOperator = () => ({ showChooseTemplate: true });
  const e = await openEditor([""], { docTemplates: { templates, showTemplateOperator } });
  await expect.poll(() => shownNames(e)).toEqual(["A", "B", "C", "All templates"]);
  e.editor.editorElement.style.width = "300px";
  await expect.poll(() => shownNames(e)).toEqual(["A", "All templates"]);
  e.editor.setDocTemplates({ templates: templates.toReversed(), showTemplateOperator });
  await expect.poll(() => shownNames(e)).toEqual(["F", "All templates"]);
});
