import { describe, expect, onTestFinished, test, vi } from "vitest";
import {
  assert,
  CLIPBOARD_DOC_TYPE,
  createEnvelopePrefix,
  type DocBlock,
  type DocData,
  docData2Text,
  getAllResources,
  getContainerBlocks,
  htmlToFragment,
  imageKey,
  markdown2Doc,
  RichTextType,
  toBase64URL,
} from "../../../../commons/index.ts";
import { type Clip, copy, expectOneStep, paste } from "../../../testing/clipboard.ts";
import { createCodeDoc } from "../../../testing/code.ts";
import { embedOf } from "../../../testing/drawnEmbeds.ts";
import { openMediaEditor, pictureFile, sources } from "../../../testing/media.ts";
import { parseLines } from "../../../testing/notation.ts";
import { openEditor, type TestEditor } from "../../../testing/openEditor.ts";
import { createTableDoc, lineAt } from "../../../testing/tables.ts";
import { getAllBlocksInComplexBlock } from "../container/navigation.ts";
import type { CommandItem } from "../../interface/CommandItem.ts";
import { getContextMenuData } from "../contextMenuData.ts";
import { isPlaceholderBlock } from "../placeholder.ts";
import { flattenBlocks } from "./cloneDocument.ts";
import { doPasteText } from "./doPaste.ts";
import { pasteText } from "./pasteText.ts";

const RULE: DocBlock = { id: "_rule", type: "embed", embedType: "hr", embedData: {} };
const TABLE = "|a|b|\n|-|-|\n|c|d|";
const PIXEL = "data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAACAkQBADs=";
const unreadable = ["data:,", "data:image/gif;base64,", "data:image/none,x", "data:image/svg+xml,%FF"]
  .map((address) => `<p><img src="${address}"></p>`)
  .join("");
const office = (body: string) =>
  `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style>p { margin: 0 }</style></head>
  <body><!--StartFragment-->${body}<!--EndFragment--></body></html>`;
const writer = (body: string) =>
  `<html><head><meta name="generator" content="LibreOffice 7.4.7.2 (Linux)"/></head><body>${body}</body></html>`;

const text = (plain: string): Clip => ({ "text/plain": plain });
const html = (markup: string): Clip => ({ "text/html": markup });
const own = (doc: object): Clip => ({ [CLIPBOARD_DOC_TYPE]: JSON.stringify(doc) });
const blocks = (...lines: (string | DocBlock)[]) => own({ blocks: parseLines(lines).map(({ block }) => block) });
const picture = (src: string): DocBlock => ({ id: "_picture", type: "embed", embedType: "image", embedData: { src } });

describe("a paste is one undo step", () => {
  test.each<[string, (string | DocBlock)[], Clip, string[]]>([
    ["lines at the start", ["‸xyz"], text("a\nb\nc"), ["a", "b", "c‸xyz"]],
    ["lines at the end", ["xyz‸"], text("a\r\nb\rc"), ["xyza", "b", "c‸"]],
    ["lines inside", ["1. x‸yz"], text("a\nb\nc"), ["1. xa", "b", "2. c‸yz"]],
    ["lines in an empty item", ["1. x", "2. ‸", "3. y"], text("a\nb\nc"), ["1. x", "2. a", "3. b", "4. c‸", "5. y"]],
    ["lines in an empty to-do", ["  [ ] ‸"], text("a\n\nb\n"), ["  [ ] a", "  [ ] b", "  [ ] ‸"]],
    ["a line after bold", ["**x‸**y"], text("a"), ["**xa**‸y"]],
    ["text over blocks", ["a«b", "- c", "d»e"], text("X"), ["aX‸e"]],
    ["an address", ["a‸b"], text("https://x.org"), ["a[https://x.org](https://x.org)‸b"]],
    ["a sentence that ends as an address does", ["‸"], text("see x.org"), ["see x.org‸"]],
    ["one paragraph inside", ["a‸b"], blocks("**X**"), ["a**X**‸b"]],
    ["a heading on an empty line", ["‸"], blocks("## X"), ["## X‸"]],
    ["a paragraph in an empty heading", ["## ‸"], blocks("X"), ["## X‸"]],
    ["a heading in an empty item", ["- ‸"], blocks("## X"), ["- X‸"]],
    ["two paragraphs inside", ["ab‸cde"], blocks("A", "B"), ["abA", "B‸cde"]],
    ["paragraphs at the start", ["‸x"], blocks("A", "B"), ["A", "B‸x"]],
    ["whole lines at the start", ["‸x"], blocks("A", "B", ""), ["A", "B‸", "x"]],
    ["a quote first on an empty line", ["‸"], blocks("> A", "B"), ["> A", "B‸", ""]],
    ["a paragraph and a rule", ["x‸", "y"], blocks("A", RULE, "B"), ["xA", "<embed:hr>", "B‸", "y"]],
    ["a list inside", ["a‸b"], blocks("1. X", "2. Y"), ["a", "1. X", "2. Y‸", "b"]],
    ["paragraphs in an empty item", ["1. a", "2. ‸"], html("<p>X<p><br><p>Y"), ["1. a", "2. X", "3. Y‸"]],
    ["a list in an empty item", ["- a", "- ‸", "- b"], blocks("[ ] X", "  - Y"), ["- a", "[ ] X", "  - Y‸", "- b"]],
    [
      "a list in a deeper one",
      ["- a", "  1. ‸", "  2. b"],
      blocks("1. X", "2. Y"),
      ["- a", "  1. X", "  2. Y‸", "  3. b"],
    ],
    ["numbers beside others", ["5. a‸", "6. b"], blocks("1. X", "  1. Y"), ["5. a", "6. X", "  1. Y‸", "7. b"]],
    [
      "a web page",
      ["‸"],
      html(`<h2>T</h2><p>a <b>b</b> <a href="https://x.org/">c</a></p><ul><li>d</li><li>e</li></ul><ol start=3><li>f`),
      ["## T", "a **b** [c](https://x.org/)", "- d", "- e", "3. f‸", ""],
    ],
    [
      "a word processor",
      ["x‸"],
      html(office(`<p class=MsoNormal>a <b>b</b><o:p></o:p></p>\n<h1>T</h1>\n<p><i>c\nd</i><o:p></o:p></p>`)),
      ["xa **b**", "# T", "__c d__‸"],
    ],
    [
      "one cell of a spreadsheet",
      ["a ‸ b"],
      html(office("<table><col><tr><td>4<br>2</td></tr></table>")),
      ["a 4⟦br⟧2‸ b"],
    ],
    ["markup of one blank", ["a‸b"], { ...html("<p> </p>"), ...text(" ") }, ["a ‸b"]],
    ["a damaged document beside HTML", ["‸"], { ...own({ blocks: [{ id: 1 }] }), ...html("<i>a</i>") }, ["__a__‸"]],
  ])("%s", async (_name, content, clip, expected) => {
    const e = await openEditor(content);
    const before = e.texts();
    await paste(e, clip);
    await e.settle();
    expect(e.lines()).toEqual(expected);
    await expectOneStep(e, before);
  });
});

describe("all text arrives, and one undo brings back what it replaced,", () => {
  const select = (row: number, start: number, end: number) => (e: TestEditor) =>
    e.editor.selectBlock(getAllBlocksInComplexBlock(e.block(1))[row] ?? e.block(0), start, end);
  const clips = [
    text("uno\ndos"),
    html("<p>uno</p><pre>x</pre><p>dos</p>"),
    html("<ul><li>uno</li></ul><table><tr><td>dos</td></tr></table>"),
    html('<h2>uno</h2><img src="data:,"><hr>dos'),
  ];
  test.each<[string, string, (e: TestEditor) => unknown]>([
    ["over text from a title to a table", TABLE, (e) => e.select(0, 2, 1, 1)],
    ["in a title", TABLE, (e) => e.select(0, 2, 0, 3)],
    ["over a whole table", TABLE, (e) => e.editor.selectEntireBlock(e.block(1))],
    ["over text in a cell", TABLE, select(1, 0, 1)],
    ["over code", "```js\none\ntwo\n```", select(1, 1, 2)],
    ["over a rule", "---", (e) => e.select(1, 0, 1, 1)],
  ])("%s", async (_name, markdown, place) => {
    for (const clip of clips) {
      const e = await openEditor(markdown2Doc(`# Title\n\n${markdown}\n\nend`), { titleInEditor: true });
      const before = docData2Text(e.editor.data());
      e.editor.rootContainer().focus({ preventScroll: true });
      await place(e);
      await paste(e, clip);
      expect(docData2Text(e.editor.data())).toMatch(/uno[^]*dos/);
      e.expectInStep();
      e.editor.undo();
      expect(docData2Text(e.editor.data())).toBe(before);
    }
  });
});

describe("a copy", () => {
  test("gives other programs formats, lists and spaces", async () => {
    const e = await openEditor(["**abc**", "- d  e", "f"]);
    await e.select(0, 1, 0, 2);
    expect(copy()["text/html"]).toMatch(
      /^<meta charset="utf-8"><orv-editor-doc [^>]*\/><span [^>]*font-weight: bold">b</,
    );
    await e.select(0, 0, 2, 1);
    const clip = copy();
    expect(clip["text/plain"]).toBe("abc\n• d  e\nf");
    expect(clip["text/html"]).toMatch(/<ul.*d&nbsp; e/);
    const copied = htmlToFragment(clip["text/html"] ?? "");
    expect(copied.querySelector("[contenteditable], .block-tools, div[id]")).toBeNull();
  });

  test.each([
    ["a sentence", ["- «X»", "a ‸ b"], ["- X", "a X‸ b"]],
    ["the end of a line", ["1. «X»", "a ‸"], ["1. X", "a X‸"]],
    ["an empty item", ["[x] «X»", "- ‸"], ["[x] X", "- X‸"]],
    ["an empty heading", ["- «X»", "## ‸"], ["- X", "## X‸"]],
    ["a new task, which is as done", ["[x] «X»", "  [ ] ‸"], ["[x] X", "  [x] X‸"]],
    ["a blank line, as an item", ["- «X»", "‸"], ["- X", "- X‸", ""]],
    ["the end of an item, as the next one", ["- «X»", "- a‸"], ["- X", "- a", "- X‸"]],
    ["the blank at an item's end, as the next one", ["- «X»", "- a ‸"], ["- X", "- a ", "- X‸"]],
    ["a place right before a word, as an item", ["- «X»", "‸a"], ["- X", "- X‸", "a"]],
  ])("of an item's only word is that word, also in %s", async (_name, [source = "", target = ""], expected) => {
    const e = await openEditor([source, target.replace("‸", "")]);
    const clip = copy();
    expect(clip["text/plain"]).toBe("X");
    await e.select(1, target.replace(/^ *(- |\[ \] |## )/, "").indexOf("‸"));
    await paste(e, clip);
    expect(e.lines()).toEqual(expected);
  });

  test("gives other programs lists in lists", async () => {
    await openEditor(["- «a", "  - b", "- c", "1. d", "  1. e»"]);
    const { body } = new DOMParser().parseFromString(copy()["text/html"] ?? "", "text/html");
    const depths = Array.from(body.querySelectorAll("li"), (item) => {
      let depth = 0;
      for (let list = item.closest("ol, ul"); list; list = list.parentElement?.closest("ol, ul") ?? null) depth++;
      return `${item.querySelector("span")?.textContent}${depth}`;
    });
    expect(depths).toEqual(["a1", "b2", "c1", "d1", "e2"]);
    expect(body.querySelectorAll(":not(li) > :is(ol, ul)")).toHaveLength(2);
  });

  test("gives other programs a table also where a reader has selected the text of some cells", async () => {
    const e = await openEditor(createTableDoc(["a|b", "c|d"]), { readonly: true });
    document.getSelection()?.setBaseAndExtent(lineAt(e, 0, 1), 0, lineAt(e, 1, 0), 1);
    await e.settle();
    expect(htmlToFragment(copy()["text/html"] ?? "").querySelectorAll("table tr")).toHaveLength(2);
  });

  test("has line breaks, links to notes and the sources of formulas", async () => {
    const boxes = [{ type: "math", tex: "x^2" }, { type: "br" }, { type: "wiki-link", name: "Plans" }];
    const ops = boxes.map((box, at) => ({ insert: " ", attributes: { ...box, box: true, id: `_box${at}` } }));
    const line = { id: "_line", type: "text", text: [{ insert: "so " }, ...ops] };
    const e = await openEditor([line, embedOf("math", { mathjaxText: "a<b" }), "end"]);
    await expect
      .poll(() => e.editor.editorElement.querySelectorAll("[role=math] svg, .editor-embed svg").length)
      .toBe(2);
    await e.select(0, 0, 2, 3);
    const clip = copy();
    expect(clip["text/plain"]).toBe("so $x^2$\nPlans\n$$a<b$$\nend");
    const copied = htmlToFragment(clip["text/html"] ?? "");
    expect([copied.textContent, copied.querySelector("svg")]).toEqual(["so $x^2$Plans$$a<b$$end", null]);
  });

  test("of code doesn't end with a line break, by which a terminal would run it", async () => {
    const e = await openEditor(createCodeDoc(["cd /", "ls"]));
    e.editor.selectEntireBlock(e.block(0));
    expect(copy()["text/plain"]).toBe("cd /\nls");
  });

  test("has a picture that failed to load, and not what is shown in its place or that of a missing one", async () => {
    const note = await openMediaEditor(["one", picture("missing.svg"), picture("empty"), "two"]);
    await expect.poll(() => note.block(1).querySelector(".editor-image-error")).not.toBeNull();
    expect(note.block(2).textContent).toContain("Add image");
    await note.select(0, 0, 3, 3);
    const copied = htmlToFragment(copy()["text/html"] ?? "");
    expect([copied.textContent, copied.querySelectorAll("img").length]).toEqual(["onetwo", 1]);
  });

  test("names the day of a due date in full, since tomorrow is another the day after", async () => {
    const tomorrow = Date.now() + 86_400_000;
    const due = { box: true, type: "calendar", date: tomorrow, time: false, reminder: "none", id: "_due" };
    const e = await openEditor([
      { id: "_line", type: "text", text: [{ insert: "by" }, { insert: " ", attributes: due }] },
    ]);
    await e.select(0, 0, 0, -1);
    const day = new Date(tomorrow).toLocaleDateString([], { dateStyle: "medium" });
    const clip = copy();
    expect(clip["text/plain"]).toBe(`by ${day}`);
    expect(htmlToFragment(clip["text/html"] ?? "").textContent).toBe(`by ${day}`);
    expect(clip["text/html"]).not.toContain("Tomorrow");
  });

  test("lets the host replace HTML and text, but not the document", async () => {
    const e = await openEditor(["«a»"], { callbacks: { onCopyToClipboard: () => ({ html: "", text: "other" }) } });
    const clip = copy();
    expect(Object.keys(clip)).toEqual(["text/plain", CLIPBOARD_DOC_TYPE]);
    await paste(e, clip);
    expect(e.texts()).toEqual(["a"]);
  });
});

describe("a cut", () => {
  test("deletes nothing when the clipboard refuses", async () => {
    const e = await openEditor(["«a»"]);
    copy("cut", Object.assign(new DataTransfer(), { setData: () => {} }));
    const write = vi.spyOn(navigator.clipboard, "write").mockRejectedValueOnce(new Error("denied"));
    onTestFinished(() => write.mockRestore());
    expect(await e.editor.handleCut()).toBe(false);
    expect(e.texts()).toEqual(["a"]);
    write.mockResolvedValue();
    expect(await e.editor.handleCut()).toBe(true);
    expect(e.texts()).toEqual([""]);
  });

  test("of items is pasted into an empty one as deep, and goes on with the numbers there", async () => {
    const e = await openEditor(["1. a", "  - «b", "2. c»", "3. d", "  - ", "4. e"]);
    const clip = copy("cut");
    await e.select(3, 0);
    await paste(e, clip);
    expect(e.texts()).toEqual(["1. a", "  - ", "2. d", "  - b", "3. c", "4. e"]);
  });

  test("of a folded heading has its hidden blocks", async () => {
    const e = await openEditor(["# A‸", "hidden", "# B"]);
    e.editor.collapseHeadingBlock(e.block(0));
    e.editor.selectEntireBlock(e.block(0));
    const clip = copy("cut");
    expect(e.texts()).toEqual(["# B"]);
    expect(clip["text/html"]).toContain(">hidden<");
    await e.select(0, -1);
    await paste(e, clip);
    expect(e.texts()).toEqual(["# B", "# A", "hidden"]);
  });

  test("of a folded heading's words leaves what it hides where it is", async () => {
    const e = await openEditor(["# A", "hidden", "# B"]);
    e.editor.collapseHeadingBlock(e.block(0));
    await e.select(0, 0, 0, 1);
    const clip = copy("cut");
    expect(clip["text/plain"]).toBe("A");
    await e.select(0, 0);
    await paste(e, clip);
    expect(e.texts()).toEqual(["# A", "hidden", "# B"]);
  });
});

describe("the menus", () => {
  const click = (items: CommandItem[] | undefined, name: string) => {
    const item = items?.find((entry) => entry.id === name || entry.text === name);
    assert(item?.onClick && !item.disabled, `no entry ${name}`);
    return item.onClick(new Event("click"), item);
  };

  test("copy Markdown, and paste addresses as pictures", async () => {
    const e = await openEditor(["«**a**", "- b»"]);
    const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
    vi.spyOn(navigator.clipboard, "readText").mockResolvedValue(" https://x/a).png\r\nword\nhttp://x/b c.png");
    onTestFinished(() => void vi.restoreAllMocks());
    const { subItems } = getContextMenuData(e.editor, e.block(0)).find(({ id }) => id === "clipboard") ?? {};
    await click(subItems, "copy-markdown");
    expect(write).toHaveBeenCalledWith("**a**\n\n* b");
    await click(subItems, "paste-image");
    expect(getAllResources(e.editor.data())).toEqual(["https://x/a%29.png", "http://x/b c.png"]);
  });
});

describe("a paste", () => {
  test("puts nothing above the title, and no format into it", async () => {
    const e = await openEditor(["# ‸", "x"], { titleInEditor: true });
    await paste(e, blocks("**A**", "B"));
    await e.select(0, 0);
    await paste(e, blocks("- C"));
    expect(e.texts()).toEqual(["# A", "- C", "B", "x"]);
  });

  test("of a whole note brings its title, also where it was cut out", async () => {
    const e = await openEditor(["# T", "- a", "b‸"], { titleInEditor: true });
    await e.press("Control+a");
    await paste(e, copy("cut"));
    expect(e.texts()).toEqual(["# T", "- a", "b", ""]);
  });

  test("keeps to the length limit", async () => {
    const e = await openEditor(["abc‸"], { maxLength: 5 });
    await paste(e, text("123"));
    await paste(e, html("<b>123</b>"));
    await paste(e, text("12"));
    expect(e.texts()).toEqual(["abc12"]);
  });

  test("reads text as Markdown in a Markdown note, whose lists may be deeper than ours", async () => {
    const e = await openEditor(["‸"], { markdownOnly: true });
    const list = Array.from({ length: 10 }, (_, level) => `${"  ".repeat(level)}- x`).join("\n");
    const data = { "text/plain": toBase64URL(`**a**\r\n\r\n${list}`) };
    await doPasteText(e.editor, { type: "mime", data }, e.editor.getSelectionDetail());
    expect(e.editor.getAllBlocks().filter(isPlaceholderBlock)).toEqual([]);
    expect(e.editor.toMarkdown()).toMatch(/^\*\*a\*\*\n\n\* x\n {3}\* x/);
    await e.select(0, 0, 0, 1);
    await paste(e, text(" "));
    expect(e.lines()[0]).toBe(" ‸");
  });

  test("of Markdown brings no lock, though a fence carries a document", async () => {
    const e = await openEditor(["‸"], { markdownOnly: true });
    const blocks = [{ id: "a", type: "text", text: [{ insert: "x" }], lock: { locked: 1, userId: "eve" } }];
    await paste(e, { "text/plain": `~~~\n${toBase64URL(JSON.stringify({ blocks }))}\n~~~` });
    expect([e.texts()[0], e.stored(0).lock]).toEqual(["x", undefined]);
  });

  test("indents a list as the empty line is", async () => {
    const e = await openEditor([{ id: "_line", type: "text", text: [], padding: 2 }]);
    await e.select(0, 0);
    await paste(e, blocks("- a", "  - b", "- c"));
    expect(e.texts().slice(0, 3)).toEqual(["    - a", "      - b", "    - c"]);
  });

  test("of a spreadsheet makes a table, and inside one it fills the cells", async () => {
    const e = await openEditor(["‸"]);
    const clip = html(
      office("<table><col><tr><td colspan=2 width=80>a</td></tr><tr><td>1</td><td>2</td></tr></table>"),
    );
    await paste(e, clip);
    expect(e.stored(0)).toMatchObject({ type: "table", rows: 2, cols: 2, colsWidth: [100, 100] });
    const cells = getAllBlocksInComplexBlock(e.block(0));
    expect(cells.map((cell) => cell.textContent)).toEqual(["a", "1", "2"]);
    e.editor.selectBlock(cells[1] ?? e.block(0), 0);
    await paste(e, clip);
    expect(getAllBlocksInComplexBlock(e.block(0)).map((cell) => cell.textContent)).toEqual(["a", "a", "2", "1", "2"]);
    expect(e.texts()).toEqual(["<table>", ""]);
  });

  test("of a note's own table stays one, though it has one cell and the clipboard only keeps HTML", async () => {
    const e = await openEditor(markdown2Doc("|a|\n|-|\n\nxy"));
    e.editor.selectEntireBlock(e.block(0));
    const { "text/html": copied = "" } = copy();
    await e.select(1, 1);
    await paste(e, html(copied));
    expect(e.texts()).toEqual(["<table>", "x", "<table>", "y"]);
  });

  test("is there at once, also with pictures, and each of these is uploaded once", async () => {
    const note = await openMediaEditor(["a«x»b", "c"]);
    void paste(note, blocks(picture(PIXEL), picture("kept.png"), picture(PIXEL), "d"));
    expect(sources(note)).toEqual(["a", "<loading>", "<kept.png>", "<loading>", "db", "c"]);
    await note.type("12");
    await note.select(-1, 0);
    await note.type("3");
    note.editor.undo();
    note.editor.undo();
    note.editor.undo();
    expect(sources(note)).toEqual(["axb", "c"]);
    for (let steps = 0; steps < 3; steps++) note.editor.redo();
    const { file, finish } = await note.nextUpload();
    finish();
    await note.editor.waitForUploads();
    expect(sources(note)).toEqual(["a", `<${file.name}>`, "<kept.png>", `<${file.name}>`, "d12b", "3c"]);
  });

  test.each([
    ["Word", office],
    ["Writer", writer],
  ])("brings the pictures that %s has left for it, and no other files", async (_program, wrap) => {
    const file = new File(["x"], "1.png", { type: "image/png" });
    const onDownloadImage = vi.fn(() => Promise.resolve<File | null>(file));
    const onUploadResource = () => Promise.resolve("new.png");
    const e = await openEditor(["‸"], { callbacks: { onDownloadImage, onUploadResource } });
    const markup = '<p>a</p><p><img src="file:///C:/Temp/msohtmlclip1/01/clip_image002.png"></p><p>b</p>';
    const pasteOffice = async () => {
      await paste(e, html(wrap(markup)));
      await e.editor.waitForUploads();
    };
    await pasteOffice();
    expect(e.texts()).toEqual(["a", "<embed:image>", "b"]);
    expect(getAllResources(e.editor.data())).toEqual(["new.png"]);
    onDownloadImage.mockResolvedValueOnce(null);
    await pasteOffice();
    expect(e.texts()).toEqual(["a", "<embed:image>", "ba", "b"]);
    onDownloadImage.mockClear();
    await paste(e, html(markup));
    expect(e.texts()).toEqual(["a", "<embed:image>", "ba", "ba", "b"]);
    expect(onDownloadImage).not.toHaveBeenCalled();
  });

  test("of a web page stores its pictures each time, and one of a note's own text asks no other site", async () => {
    const onDownloadImage = vi.fn(() => pictureFile("stored.svg"));
    const note = await openMediaEditor(["‸"], { callbacks: { onDownloadImage } });
    const source = "http://localhost:1/a.png";
    for (const undoesEarly of [true, false]) {
      await paste(note, html(`<p>a</p><img src="${source}">`));
      const upload = await note.nextUpload();
      expect(note.editor.isUploading()).toBe(true);
      if (undoesEarly) note.editor.undo();
      upload.finish();
      if (undoesEarly) continue;
      await expect.poll(() => sources(note)).toEqual(["a", "<stored.svg>"]);
      note.editor.undo();
      note.editor.redo();
      expect(sources(note)).toEqual(["a", "<stored.svg>"]);
    }
    onDownloadImage.mockClear();
    const doc = { blocks: [picture(source)], meta: { apiServer: "https://far/kb/note" } } as unknown as DocData;
    await paste(note, own(doc));
    await paste(note, html(createEnvelopePrefix(doc)));
    expect(sources(note).filter((line) => line.includes(source))).toHaveLength(2);
    expect(onDownloadImage).not.toHaveBeenCalled();
  });

  test("leaves a caret alone that has moved on while the host was asked", async () => {
    let answer = () => {};
    const onBeforePasteDoc = (_editor: unknown, doc: DocData) =>
      new Promise<DocData>((resolve) => (answer = () => resolve(doc)));
    const e = await openEditor(["one «two» three", "end"], { callbacks: { onBeforePasteDoc } });
    const pasting = paste(e, html("<b>2</b>"));
    await e.select(1, 3);
    await e.type("!");
    answer();
    await pasting;
    expect(e.lines()).toEqual(["one **2** three", "end!‸"]);
  });

  test.each<[string, string, string[]]>([
    ["leaves out what cannot be read, and brings the rest", `<p>one</p>${unreadable}<p>two</p>`, ["aone", "two‸c"]],
    ["of nothing but that leaves the selection alone", unreadable, ["a«b»c"]],
  ])("%s", async (_name, markup, expected) => {
    const e = await openEditor(["a«b»c"]);
    await paste(e, html(markup));
    expect(e.lines()).toEqual(expected);
  });

  test("says where a picture is missing that the service has refused", async () => {
    const note = await openMediaEditor(["a‸"], { callbacks: { onError: () => {} } });
    await paste(note, html(`<p>one</p><img src="${PIXEL}"><p>two</p>`));
    (await note.nextUpload()).fail();
    await note.editor.waitForUploads();
    expect(sources(note)).toEqual(["aone", "<error>", "two"]);
    expect(note.block(1).querySelector(".editor-image-error")).not.toBeNull();
  });

  test("over the length limit leaves the selection alone, and one that fits in its place goes in", async () => {
    const e = await openEditor(["a«bc»"], { maxLength: 5 });
    await pasteText(e.editor, "12345");
    expect(e.lines()).toEqual(["a«bc»"]);
    await paste(e, text("1234"));
    expect(e.lines()).toEqual(["a1234‸"]);
  });

  test("from another service gets the host's addresses, or the source's, and shows placeholders until then", async () => {
    let answer = () => {};
    const onCopyResourcesFromOtherServer = () =>
      new Promise<Record<string, string>>((resolve) => (answer = () => resolve({ a: "copied", f: "formula" })));
    const e = await openEditor(["‸"], { callbacks: { onCopyResourcesFromOtherServer } });
    const row = picture("a|b c|constructor");
    Object.assign(row.embedData as object, { [imageKey("a", "width")]: 30 });
    const formula = { insert: " ", attributes: { box: true, type: "math", id: "_box", tex: "x", src: "f" } };
    const line = { id: "_line", type: "text", text: [{ insert: "y" }, formula] } as DocBlock;
    await paste(e, own({ blocks: [row, line], meta: { apiServer: "https://far/kb/note" } }));
    expect(sources(e)[0]).toBe("<progress>");
    await e.type("z");
    answer();
    await e.editor.waitForUploads();
    const far = "https://far/kb/note/resources";
    const src = `copied|${far}/b%20c|${far}/constructor`;
    for (let round = 0; round < 2; round++) {
      expect(e.stored(0).embedData).toEqual({ src, [imageKey("copied", "width")]: 30 });
      expect(getAllResources(e.editor.data()).at(-1)).toBe("formula");
      while (e.editor.undoState.canUndo()) e.editor.undo();
      expect(e.texts()).toEqual([""]);
      while (e.editor.undoState.canRedo()) e.editor.redo();
    }
  });
});

describe("hostile content runs nothing and leaves a sound note", () => {
  const attack = `<img src="x" onerror="top.attacked=1"><svg onload="top.attacked=1"></svg>
    <script>top.attacked=1</script><a href="javascript:top.attacked=1">a</a><iframe srcdoc="<script>top.attacked=1</script>"></iframe>`;
  const doors = (doc: object): Clip[] => [
    own(doc),
    html(createEnvelopePrefix(doc as DocData)),
    html(`<pre>${toBase64URL(JSON.stringify(doc))}</pre>`),
  ];
  const link = { insert: attack, attributes: { link: "javascript:top.attacked=1", onclick: "top.attacked=1" } };

  test.each<[string, Clip[]]>([
    ["markup", [html(attack), html(office(attack)), html(`<table><td>${attack}</table>`), text(attack)]],
    ["a link", doors({ blocks: [{ id: "a", type: "text", text: [link] }] })],
    ["a change for a text", doors({ blocks: [{ id: "a", type: "text", text: [{ delete: 5 }] }] })],
    ["no text", doors({ blocks: [{ id: "a", type: "list" }, picture("x")], meta: { apiServer: "https://far" } })],
    ["the root as a cell", doors({ blocks: [{ id: "a", type: "code", children: ["blocks"] }] })],
    ["an endless table", doors({ blocks: [{ id: "a", type: "table", rows: 1e9, cols: 1e9, children: [] }] })],
  ])("%s", async (_name, clips) => {
    const onError = vi.fn();
    for (const markdownOnly of [false, true]) {
      const e = await openEditor(["keep‸"], { markdownOnly, callbacks: { onError } });
      for (const clip of clips) {
        e.editor.insertTextBlock(e.editor.rootContainer(), -1, "");
        await paste(e, clip);
      }
      await e.settle();
      expect(e.texts()[0]).toBe("keep");
      const live = "script, iframe, [onerror], [onload], [onclick], a[href^=javascript]";
      expect(e.editor.rootContainer().querySelector(live)).toBeNull();
    }
    expect(onError).not.toHaveBeenCalled();
    expect(top).not.toHaveProperty("attacked");
  });
});

test("a text that no note could hold is refused with the reason, and what is selected stays", async () => {
  const onError = vi.fn();
  const e = await openEditor(["«keep»"], { callbacks: { onError } });
  await paste(e, text("a\n".repeat(200_000)));
  expect(e.lines()).toEqual(["«keep»"]);
  expect(onError).toHaveBeenCalledExactlyOnceWith(e.editor, expect.objectContaining({ code: "PasteTooLong" }));
});

describe("copy and paste lose nothing but comments and locks", () => {
  function randomDoc(seed: number): DocData {
    let state = seed;
    const below = (count: number) => (state = (state * 48_271) % 2_147_483_647) % count;
    const pick = <Item>(...items: Item[]) => items[below(items.length)] as Item;
    const run = () =>
      pick<object>(
        { insert: pick("a  b", " <i>&amp;", "你好😀", "\u00a0*x*") },
        { insert: "m", attributes: { [pick("style-bold", "style-sub", "style-color-3", "style-code")]: true } },
        { insert: "l", attributes: { link: "https://x.org/?a=(1)", "comment-1": "1" } },
        { insert: " ", attributes: { box: true, type: pick("br", "later"), id: `_box${state}`, text: "t" } },
      );
    const doc: DocData = { blocks: [], comments: {} };
    for (let count = 2 + below(8); count > 0; count--) {
      const line = { id: `_line${count}`, type: "text", text: Array.from({ length: below(4) }, run) } as DocBlock;
      const { blocks: complex, ...containers } = markdown2Doc(pick(TABLE, "```js\na\n\n  b\n```"));
      Object.assign(doc, containers, { [`_inner${count}`]: [{ id: `_in${count}`, type: "text", text: [] }] });
      doc.blocks.push(
        pick<DocBlock>(
          { ...line, ...pick({}, { heading: 1 + below(8) }, { quoted: true }, { align: "right", padding: 2 }) },
          { ...line, comments: ["1"], lock: { locked: 1, userId: "ann", displayName: "Ann" } },
          { ...line, type: "list", level: 1 + below(3), ordered: false, start: 1, groupId: `_group${count}` },
          { ...RULE, id: line.id, align: "center" },
          { id: line.id, type: "of-a-later-version", children: [`_inner${count}`], setting: 7 },
          ...complex.map((block) => ({ ...block, ...(block.type === "table" && { colsWidth: [100, 250] }) })),
        ),
      );
    }
    const edge = (id: string): DocBlock => ({ id, type: "text", text: [{ insert: id }] });
    doc.blocks = [edge("_first"), ...doc.blocks, edge("_last")];
    return doc;
  }

  /** Without ids, list numbers and blank fields, and with the containers in their blocks. */
  function contentOf(doc: DocData, list: DocBlock[], dropped: string[]): unknown {
    const replace = (key: string, value: unknown) => {
      if (["id", "code", "start", ...dropped].includes(key) || !value) return undefined;
      if (key === "text" && Array.isArray(value)) return value.length > 0 ? value : undefined;
      return key === "children" ? (value as string[]).map((id) => getContainerBlocks(doc, id)) : value;
    };
    const joined = list.map((block) => ({ ...block, text: RichTextType.compose([], block.text ?? []) }));
    return JSON.parse(JSON.stringify(joined, replace));
  }

  test.each(Array.from({ length: 25 }, (_, index) => index + 1))("seed %i", async (seed) => {
    const doc = randomDoc(seed * 7919);
    const e = await openEditor(structuredClone(doc));
    await e.select(0, 0, -1, -1);
    const clip = copy();
    e.editor.insertTextBlock(e.editor.rootContainer(), -1, "");
    await paste(e, seed % 2 ? clip : html(clip["text/html"] ?? ""));

    e.expectInStep();
    const result = e.editor.data();
    expect(contentOf(result, result.blocks.slice(doc.blocks.length), [])).toEqual(
      contentOf(doc, doc.blocks, ["lock", "comments", "comment-1"]),
    );
    const ids = flattenBlocks(result).flatMap(({ id, text: runs = [], children = [] }) => [
      id,
      ...children,
      ...runs.flatMap(({ attributes }) => (attributes?.box ? [attributes.id] : [])),
    ]);
    expect(new Set(ids).size).toBe(ids.length);
    e.editor.undo();
    expect(e.texts()).toHaveLength(doc.blocks.length + 1);
  });
});
