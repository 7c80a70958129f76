import { describe, expect, onTestFinished, test } from "vitest";
import { drawnEmbed, embedOf, keepUploads, serveAnything, storedData } from "../../../../testing/drawnEmbeds.ts";
import { commitComposition } from "../../../../testing/input.ts";
import { openEditor } from "../../../../testing/openEditor.ts";
import { clickOn, findShown, movePointer } from "../../../../testing/pointer.ts";
import { notify } from "../../../blocks/blockHooks.ts";

const PICTURE = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>';
const textArea = () => document.querySelector<HTMLTextAreaElement>(".embed-code-editor-mask textarea");

describe("editing a source", () => {
  test.each([
    ["```mermaid", "mermaid", "mermaidText"],
    ["``` uml", "plantuml", "plantumlText"],
    ["```flow", "flowchart", "flowchartText"],
    ["$$", "math", "mathjaxText"],
  ])("%s and Enter opens it, and Tab goes on below", async (typed, embedType, field) => {
    const e = await openEditor(["‸"]);
    await e.type(`${typed}\na\nb\tc`);
    expect(e.stored(0)).toMatchObject({ embedType, embedData: { [field]: "a\nb" } });
    expect(e.lines()[1]).toBe("c‸");
    expect(textArea()).toBeNull();
  });

  test("Escape from an empty new one leaves a line to write in", async () => {
    const e = await openEditor(["‸"]);
    await e.type("```mermaid\n");
    await e.press("Escape");
    await e.type("x");
    expect(e.lines()[0]).toBe("x‸");
  });

  test("the caret behind a diagram gives it nothing to scroll to", async () => {
    const e = await openEditor([embedOf("mermaid", { mermaidText: "graph LR;A-->B" }), "‸"]);
    const element = await drawnEmbed(e, 0);
    await e.press("ArrowLeft");
    expect(e.block(0).className).toContain("embed-caret-right");
    expect(element.scrollWidth).toBe(element.clientWidth);
  });

  test("a wide diagram can be read, but a page for paper can make it fit", async () => {
    const steps = Array.from({ length: 30 }, (_each, index) => `step${index}`);
    const e = await openEditor([embedOf("mermaid", { mermaidText: `graph LR;${steps.join("-->")}` }), "‸"]);
    const element = await drawnEmbed(e, 0);
    expect(element.scrollWidth).toBeGreaterThan(element.clientWidth);
    const sheet = document.head.appendChild(document.createElement("style"));
    onTestFinished(() => sheet.remove());
    sheet.textContent = "body [data-code] :is(svg, img) { min-width: 0 }";
    expect(element.scrollWidth).toBe(element.clientWidth);
  });

  test("the toolbar opens it, the drawing follows the typing, and undo takes it back", async () => {
    const e = await openEditor(["‸", embedOf("math", { mathjaxText: "x" })]);
    const element = await drawnEmbed(e, 1);
    await movePointer(element);
    await clickOn(await findShown('[aria-label="Edit"]'));
    await e.type("\\frac{");
    await expect.poll(() => element.textContent).toContain("Missing close brace");
    await e.press("Escape");
    expect(e.stored(1).embedData).toEqual({ mathjaxText: "\\frac{x" });
    // Each pause in the typing made a step.
    for (let step = 0; step < 6; step++) e.editor.undo();
    expect(e.stored(1).embedData).toEqual({ mathjaxText: "x" });
    await expect.poll(() => element.querySelector("svg")).not.toBeNull();
  });

  test("closing without typing keeps what another user wrote meanwhile", async () => {
    const e = await openEditor([embedOf("math", { mathjaxText: "x" }), "‸"]);
    notify(e.block(0), "edit");
    e.editor.updateEmbedData(e.block(0), { mathjaxText: "theirs" }, { fromUndo: true });
    await e.press("Escape");
    expect(e.stored(0).embedData).toEqual({ mathjaxText: "theirs" });
  });

  test("what is typed next goes on from what another user has written", async () => {
    const e = await openEditor([embedOf("math", { mathjaxText: "x" }), "‸"]);
    notify(e.block(0), "edit");
    e.editor.updateEmbedData(e.block(0), { mathjaxText: "x+y" }, { fromUndo: true });
    await e.press("End");
    await e.type("+z");
    await e.press("Escape");
    expect(e.stored(0).embedData).toEqual({ mathjaxText: "x+y+z" });
  });

  test("what is being typed is put together with what another user writes meanwhile", async () => {
    const e = await openEditor([embedOf("math", { mathjaxText: "x" }), "‸"]);
    notify(e.block(0), "edit");
    await e.type("2");
    // On a slow machine it is stored already.
    const { mathjaxText } = e.stored(0).embedData as { mathjaxText: string };
    e.editor.updateEmbedData(e.block(0), { mathjaxText: `${mathjaxText}+y` }, { fromUndo: true });
    await e.press("Escape");
    expect(e.stored(0).embedData).toEqual({ mathjaxText: "2x+y" });
  });

  test("undoing more than was typed there leaves the note alone", async () => {
    const e = await openEditor(["‸"]);
    await e.type("$$\nx");
    await e.press("Escape");
    notify(e.block(0), "edit");
    await e.press("End");
    await e.type("+y");
    await e.press(...Array.from({ length: 6 }, () => "Control+z"), "Escape");
    expect(e.stored(0).embedData).toEqual({ mathjaxText: "x" });
  });

  test("a redraw of the note loses nothing typed", async () => {
    const e = await openEditor(["‸"]);
    await e.type("$$\nabc");
    e.editor.redrawDocument();
    await expect.poll(() => e.stored(0).embedData).toEqual({ mathjaxText: "abc" });
    e.expectInStep();
  });

  test("a reader cannot open it", async () => {
    const e = await openEditor([embedOf("math", { mathjaxText: "x" })], { readonly: true });
    notify(e.block(0), "edit");
    expect(textArea()).toBeNull();
  });
});

describe("a diagram", () => {
  test("follows the theme, and its stored picture is for white paper and no step of the history", async () => {
    const { files, callbacks } = keepUploads();
    const e = await openEditor(["‸"], { callbacks, themeMode: "dark" });
    await e.type("```mermaid\n");
    // At once: a long pause between two letters would store a picture of its own.
    await commitComposition("graph LR;A-->B");
    await e.press("Tab");
    await expect.poll(() => storedData(e).src).toBe("0.svg");
    const boxColor = (root: ParentNode) => root.querySelector("rect[fill]")?.getAttribute("fill");
    const stored = new DOMParser().parseFromString((await files[0]?.text()) ?? "", "image/svg+xml");
    const element = await drawnEmbed(e);
    expect(stored.documentElement.textContent).toBe("AB");
    expect(boxColor(element)).not.toBe(boxColor(stored));

    e.editor.setThemeMode("light");
    expect(boxColor(await drawnEmbed(e))).toBe(boxColor(stored));
    // As for an export, on a ground of its own.
    e.editor.editorElement.classList.add("light-mode");
    e.editor.setThemeMode("dark");
    expect(boxColor(await drawnEmbed(e))).toBe(boxColor(stored));
    expect(files).toHaveLength(1);
    e.editor.undo();
    expect(storedData(e).mermaidText).not.toBe("graph LR;A-->B");
  });

  test.each([
    ["mermaid", "graph\n-->>", /^Invalid mermaid content: \nError at line 2/],
    ["flowchart", "nonsense", /^Invalid flowchart content: \n./],
  ])("in %s says what is wrong with it, until it is right", async (type, code, message) => {
    const e = await openEditor([embedOf(type, { [`${type}Text`]: code })]);
    expect((await drawnEmbed(e)).dataset.invalidText).toMatch(message);
    const right = type === "mermaid" ? "graph LR;Go" : "s=>start: Go\ne=>end: .\ns->e";
    e.editor.updateEmbedData(e.block(0), { [`${type}Text`]: right });
    const element = await drawnEmbed(e);
    expect(element.textContent).toContain("Go");
    expect(element.className).not.toContain("invalid");
  });

  test("that chooses its theme has the paper for it, whatever the note's theme is", async () => {
    const mermaidText = '%%{init: {"theme": "forest"}}%%\ngraph LR;A-->B';
    const e = await openEditor([embedOf("mermaid", { mermaidText })], { themeMode: "dark" });
    expect((await drawnEmbed(e)).querySelector("rect")?.getAttribute("fill")).toBe("rgb(255, 255, 255)");
  });

  test.each([
    {
      name: "a history of 2022",
      code: "gitGraph:\noptions\n{\n}\nend\ncommit\nbranch b\ncommit\ncheckout master\nmerge b",
      texts: /^master/,
    },
    {
      name: "a mind map with an icon",
      code: "mindmap\n  Trip\n    Budget\n    ::icon(fa fa-book)",
      texts: /^TripBudget$/,
    },
  ])("draws $name", async ({ code, texts }) => {
    const e = await openEditor([embedOf("mermaid", { mermaidText: code })]);
    expect((await drawnEmbed(e)).textContent).toMatch(texts);
  });

  test.each([
    [
      "mermaid",
      `%%{init: {"themeCSS": "rect { fill: url(http://localhost:1/x) }", "flowchart": {"htmlLabels": true}}}%%
      graph LR
      A["Go <img src=x onerror=alert(1)>"]:::editor-block --> B
      click A "javascript:alert(1)"
      click B "https://example.com"`,
    ],
    ["mermaid", "sankey\n\nGo,Stop,1"],
    ["mermaid", 'pie\n"Go" : 1'],
    ["flowchart", "s=>start: Go:>javascript:alert(1)\ne=>end: Stop:$alert\ns->e"],
  ])("in %s brings nothing but shapes into the note", async (type, code) => {
    const e = await openEditor([embedOf(type, { [`${type}Text`]: code })]);
    const svg = (await drawnEmbed(e)).querySelector("svg");
    expect(svg?.textContent).toContain("Go");
    expect(svg?.querySelector("a, style, script, img, image, foreignObject, [class], [style], [onclick]")).toBeNull();
    // Other programs take a colour like "color(srgb …)" for black.
    expect(svg?.innerHTML).not.toMatch(/javascript:|example\.com|url\((?!#drawing)|color\(/);
    // The arrow of a flowchart, and the colours of a stream.
    for (const [, id = ""] of svg?.innerHTML.matchAll(/url\((?:&quot;)?#([\w-]+)/g) ?? [])
      expect(svg?.getElementById(id)?.childElementCount).toBeGreaterThan(0);
  });
});

describe("a PlantUML diagram", () => {
  test.each([
    ["salt\n{ [OK] }", '"@startsalt" is not available here.'],
    ["!include <C4/C4_Context>", 'The library "c4" is not available here.'],
  ])("names what only a server can draw: %s", async (plantumlText, message) => {
    const e = await openEditor([embedOf("plantuml", { plantumlText })]);
    expect((await drawnEmbed(e)).dataset.invalidText).toContain(message);
  });

  test("is drawn here while no server is set up, and stored as plain shapes", async () => {
    const { files, callbacks } = keepUploads();
    const e = await openEditor([embedOf("plantuml", { plantumlText: "!theme none" }), "‸"], { callbacks });
    expect((await drawnEmbed(e)).dataset.invalidText).toMatch(/^Invalid PlantUML content: [^]*Cannot load theme none/);
    notify(e.block(0), "edit");
    await e.press("Control+a");
    await commitComposition("!theme plain\nclass Go [[javascript:alert(1)]]");
    await e.press("Tab");
    await expect.poll(() => storedData(e).src).toBe("0.svg");
    expect((await drawnEmbed(e)).querySelector("img")?.naturalWidth).toBeGreaterThan(20);
    const stored = new DOMParser().parseFromString((await files[0]?.text()) ?? "", "image/svg+xml");
    expect(stored.documentElement.textContent).toBe("CGo");
    expect(stored.querySelector("a, style, script, image, [href], [style]")).toBeNull();
  });

  test.each([
    { readonly: false, src: "0.svg" },
    { readonly: true, src: undefined },
  ])("comes from the server, and only a writer stores it: %o", async ({ readonly, src }) => {
    const server = serveAnything(PICTURE, "image/svg+xml");
    const { callbacks } = keepUploads();
    const block = embedOf("plantuml", { plantumlText: "Bob -> Alice : hello" });
    const e = await openEditor([block], { readonly, callbacks, cdn: { plantuml: `${server}/` } });
    const address = (await drawnEmbed(e)).querySelector("img")?.src;
    expect(address).toBe(`${server}/SyfFKj2rKt3CoKnELR1Io4ZDoSa70000?id=test-note-${block.id}`);
    await expect.poll(() => storedData(e).src).toBe(src);
  });

  test("does not keep the picture of its former text", async () => {
    const e = await openEditor([embedOf("plantuml", { plantumlText: "A", src: "0.svg" }), "‸"], keepUploads());
    notify(e.block(0), "edit");
    await e.type("B\t");
    expect(e.stored(0).embedData).toEqual({ plantumlText: "BA" });
  });
});
