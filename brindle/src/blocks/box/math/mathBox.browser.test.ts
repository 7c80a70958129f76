import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import {
  expectFocusOn,
  expectSuggestions,
  lineOf,
  shown,
  storedBoxes,
  withSuggestions,
} from "../../../../testing/boxes.ts";
import { openEditor } from "../../../../testing/openEditor.ts";
import { mathjax2Svg } from "./typesetting.ts";

test("the typesetter loads only with its digest, and a formula that failed is tried again", async () => {
  const forged = URL.createObjectURL(new Blob(["parent.postMessage('forged', '*')"], { type: "text/javascript" }));
  const closeFrame = () => document.querySelector(".editor-render-frame")?.remove();
  closeFrame();
  const { editor } = await openEditor([""], { cdn: { mathjax: forged } });
  await expect(mathjax2Svg(editor, "\\color{red}\\ce{H2O}")).rejects.toThrow("didn't load correctly");
  closeFrame();
  editor.options.cdn = undefined;
  expect(await mathjax2Svg(editor, "\\color{red}\\ce{H2O}")).toMatch(/^<svg xmlns.*fill="red".*<path/);
});

test("what follows a line break stands below", async () => {
  const { editor } = await openEditor([""]);
  const measure = async (tex: string) => Number(/height="([\d.]+)ex"/.exec(await mathjax2Svg(editor, tex))?.[1]);
  const [line, lines, rows] = [
    await measure("a=b"),
    await measure("a=b \\\\ a=b"),
    await measure("\\tag{1} a=b \\\\ a=b"),
  ];
  expect(lines).toBeGreaterThan(2 * line);
  expect(rows).toBeGreaterThan(0);
});

test.each(["$x^2$", "$$x^2$$"])("%s becomes a formula in one undo step", async (typed) => {
  const e = await openEditor(["a ‸"]);
  await e.type(typed);
  // Its writer may leave before there is a picture.
  expect(storedBoxes(e)).toMatchObject([{ type: "math", tex: "x^2" }]);
  await expect.poll(() => storedBoxes(e)[0]?.src).toMatch(/^data:image\/svg\+xml;base64,/);
  await shown(".box-math > svg");
  expect(e.lines()).toEqual(["a ⟦math⟧‸"]);
  await e.press("Control+z");
  expect(e.texts()).toEqual([`a ${typed}`]);
});

test.each([
  { typed: "a$$", options: {} },
  { typed: "$ $", options: {} },
  { typed: "$x$", options: { disableTex: true } },
])("$typed stays text with $options", async ({ typed, options }) => {
  const e = await openEditor(["‸"], options);
  await e.type(typed);
  expect(e.texts()).toEqual([typed]);
});

test("faulty TeX is kept and explained, and mended in the field", async () => {
  const e = await openEditor(["‸"]);
  await e.type("$\\frac{a$");
  expect((await shown(".box-math.error")).textContent).toBe("Missing close brace");
  await userEvent.click(await shown(".box-math"));
  await expectFocusOn(".mathjax-editor");
  await e.type("}{b}");
  await e.press("Escape");
  await e.type("!");
  await shown(".box-math:not(.error) > svg");
  expect(storedBoxes(e)).toMatchObject([{ tex: "\\frac{a}{b}" }]);
  expect(e.lines()).toEqual(["⟦math⟧!‸"]);
});

test.each([
  {
    end: "the field",
    leave: (field: HTMLElement) =>
      field.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true })),
  },
  { end: "the page", leave: () => dispatchEvent(new Event("beforeunload")) },
])("TeX typed just before $end closes is stored at once, without its picture", async ({ leave }) => {
  const e = await openEditor([lineOf({ type: "math", tex: "a", src: "data:," })]);
  await userEvent.click(await shown(".box-math"));
  await expectFocusOn(".mathjax-editor");
  // The typesetter has to load again.
  document.querySelector(".editor-render-frame")?.remove();
  const field = Object.assign(await shown(".mathjax-editor"), { value: "a+b" });
  field.dispatchEvent(new Event("input"));
  leave(field);
  expect(storedBoxes(e)).toMatchObject([{ tex: "a+b", src: "" }]);
  // That is no upload of a file, which would hold up the end of the page.
  expect(e.editor.isUploading()).toBe(false);
  await expect.poll(() => storedBoxes(e)[0]?.src).toMatch(/^data:image/);
});

test.each([
  { way: "four dollar signs", typed: "$$$$", lines: ["⟦math⟧z‸"] },
  { way: "the quick-insert menu", typed: "/TEX", lines: ["⟦math⟧ z‸"] },
  { way: "the block menu", typed: "", lines: ["⟦math⟧ z‸"] },
])("$way opens an empty formula", async ({ typed, lines }) => {
  const e = await openEditor(["‸"], withSuggestions());
  await e.type(typed);
  if (typed === "/TEX") {
    await expectSuggestions("TeX");
    await e.press("Enter");
  } else if (!typed) {
    await userEvent.hover(e.block(0));
    await userEvent.click(await shown(".block-menu-button"));
    await page.getByText("TeX").click();
  }
  await expectFocusOn(".mathjax-editor");
  expect((await shown(".box-math")).textContent).toBe("Empty TeX");
  await e.type("\\sum_a^b");
  await expect.poll(() => storedBoxes(e)[0]?.tex).toBe("\\sum_a^b");
  const [formula, panel] = [await shown(".box-math.active > svg"), await shown(".mathjax-editor")];
  await expect.poll(() => panel.getBoundingClientRect().top).toBeGreaterThan(formula.getBoundingClientRect().bottom);
  await e.press("Escape", "z");
  expect(e.lines()).toEqual(lines);
});

test.each(["/tex\n", "$$$$"])("what is typed at once behind %j belongs into the formula", async (typed) => {
  const e = await openEditor(["‸"], withSuggestions());
  await e.type(`${typed}a+b`);
  await expect.poll(() => storedBoxes(e)[0]?.tex).toBe("a+b");
});

test("TeX typed just before the note goes into reading mode is stored", async () => {
  const e = await openEditor(["‸"], withSuggestions());
  await e.type("$$$$a+b");
  e.editor.setReadOnly(true);
  expect(storedBoxes(e)).toMatchObject([{ tex: "a+b" }]);
});

test("a field that opens above its formula leaves all of it in view", async () => {
  const formula = lineOf({ type: "math", tex: "\\frac{a^2}{b}", src: "" });
  await page.viewport(820, 420);
  const lines = Array.from({ length: 30 }, () => "a");
  await openEditor([...lines, formula, ...lines]);
  const picture = () => shown(".box-math > svg");
  (await picture()).scrollIntoView({ block: "end" });
  await userEvent.click(await picture());
  await expectFocusOn(".mathjax-editor");
  const [panel, drawing] = [await shown(".tippy-box"), await picture()].map((part) => part.getBoundingClientRect());
  expect(panel!.top).toBeLessThan(drawing!.top);
  expect(panel!.bottom).toBeLessThanOrEqual(drawing!.top);
});

test("an empty formula that is left without a sign goes again", async () => {
  const e = await openEditor(["a ‸"], withSuggestions());
  await e.type("/TEX");
  await expectSuggestions("TeX");
  await e.press("Enter");
  await expectFocusOn(".mathjax-editor");
  await e.press("Escape");
  await expect.poll(() => e.lines()).toEqual(["a ‸"]);
});

test("a stored formula without a picture is typeset for this page only", async () => {
  const line = lineOf({ type: "math", tex: "\\sqrt{17}", src: "" });
  const e = await openEditor([line]);
  await expect.poll(() => e.editor.isAllLoaded()).toBe(true);
  await shown(".box-math > svg");
  expect([e.editor.isDirty(), e.editor.undoState.canUndo()]).toEqual([false, false]);
  await e.select(0, 1);
  await e.type("a");
  expect(e.stored(0).text).toEqual([...(line.text ?? []), { insert: "a" }]);
});

test("typing goes on behind a formula that is being typeset, as a step of its own", async () => {
  const e = await openEditor(["a ‸b"]);
  await e.type("$z_{31}$ is ");
  await expect.poll(() => storedBoxes(e)[0]?.src).toBeTruthy();
  const stored = storedBoxes(e);
  await e.press("Control+z");
  expect(storedBoxes(e)).toEqual(stored);
  while (storedBoxes(e).length > 0) await e.press("Control+z");
  while (e.editor.undoState.canRedo()) await e.press("Control+y");
  expect(storedBoxes(e)).toEqual(stored);
  await e.type("not ");
  expect(e.lines()).toEqual(["a ⟦math⟧ is not ‸b"]);
});

test("a formula that was left before it had its picture is one again when its note opens", async () => {
  const e = await openEditor([lineOf({ type: "loading", text: "\\sqrt{19}" })]);
  await shown(".box-math > svg");
  expect(e.editor.isDirty()).toBe(false);
  await userEvent.click(await shown(".box-math"));
  await expectFocusOn(".mathjax-editor");
  expect(storedBoxes(e)).toMatchObject([{ type: "math", tex: "\\sqrt{19}" }]);
});

test("a formula that is deleted while it is typeset does not come back", async () => {
  const e = await openEditor(["$q_1‸"]);
  e.editor.rootContainer().addEventListener("input", () => e.editor.deleteBlockText(e.block(0), 0, 1));
  await e.type("$");
  await mathjax2Svg(e.editor, "q_1");
  await e.settle();
  expect(e.texts()).toEqual([""]);
});

test.each([
  "\\href{javascript:alert(1)}{x}",
  "\\style{position:fixed;background:url(https://evil.example/)}{x}",
  "\\class{editor-block}{\\cssId{evil}{x}}",
  "\\color{url(https://evil.example/)}{x}",
  '\\mmlToken{mi}[href="javascript:alert(1)"]{x}',
  "x\\text{</svg><iframe>}",
])("%s is drawn as shapes and nothing else", async (tex) => {
  const { editor } = await openEditor([""]);
  const svg = await mathjax2Svg(editor, tex);
  expect(svg).toContain("<path");
  expect(svg).not.toMatch(/javascript|evil|fixed|class=|<a |iframe/);
});

test("a formula that would fill the page with glyphs is called invalid", async () => {
  const { editor } = await openEditor([""]);
  const macros = `\\def\\a{${"x".repeat(1000)}}${"\\a".repeat(8)}`;
  await expect(mathjax2Svg(editor, macros)).rejects.toThrow("too long");
});
