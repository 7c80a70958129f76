import type { Chart } from "chart.js";
import { describe, expect, test, vi } from "vitest";
import { markdown2Doc } from "../../../../commons/index.ts";
import { drawnEmbed, embedOf } from "../../../testing/drawnEmbeds.ts";
import { openEditor } from "../../../testing/openEditor.ts";
import { clickOn, findShown } from "../../../testing/pointer.ts";

describe("a table of contents", () => {
  const links = (block: HTMLElement) => [...block.querySelectorAll("a")].map((link) => link.textContent);

  test("leaves the title out, and each one follows the headings", async () => {
    const e = await openEditor(["# Title", embedOf("toc"), "# One", "## Two", "‸"], { titleInEditor: true });
    await e.type("[toc]\n# Three");
    for (const index of [1, 4]) await expect.poll(() => links(e.block(index))).toEqual(["One", "Two", "Three"]);
    expect(e.block(1).querySelector("li li")?.textContent).toBe("Two");
  });

  test("has the sources of formulas in headings", async () => {
    const e = await openEditor([embedOf("toc"), "# ‸"]);
    await e.type("Case $n=1$ of it\n# $x$");
    await expect.poll(() => links(e.block(0))).toEqual(["Case n=1 of it", "x"]);
  });

  test("leads to a heading inside a folded section, and leaves caret and address alone", async () => {
    const filler = Array.from({ length: 40 }, () => "line");
    const e = await openEditor([embedOf("toc"), "here‸", "# One", ...filler, "## Two", ...filler]);
    e.editor.collapseHeadingBlock(e.block(2));
    await e.select(1, 4);
    await clickOn(await findShown(".editor-toc-link", "Two"));
    const top = () => e.block(43).getBoundingClientRect().top - e.editor.editorElement.getBoundingClientRect().top;
    await expect.poll(() => e.block(43).checkVisibility() && Math.abs(top()) < 50).toBe(true);
    expect([e.lines()[1], location.hash]).toEqual(["here‸", ""]);
  });
});

describe("a snapshot", () => {
  test("shows the other note without its token, and none of its blocks counts as ours", async () => {
    const onDocSnapshotClicked = vi.fn();
    const e = await openEditor(["‸"], { callbacks: { onDocSnapshotClicked } });
    const doc = { ...markdown2Doc("|a|\n|-|\n|b|\n\n$$\nx\n$$"), meta: { title: "Source", token: "secret" } };
    const block = await e.editor.insertDocSnapshot(e.editor.rootContainer(), doc, 0);
    expect(JSON.stringify(e.editor.data())).not.toContain("secret");
    expect(doc.meta.token).toBe("secret");

    await expect.poll(() => block.querySelector(".editor-mathjax-svg svg")).not.toBeNull();
    expect(block.querySelectorAll("td")).toHaveLength(2);
    const content = block.querySelector(".editor-snapshot-content");
    expect(content?.querySelector("[data-node-type], [contenteditable], .editor-block, .editor-embed")).toBeNull();
    await expect.poll(() => document.querySelector(".editor-snapshot-workshop")).toBeNull();
    expect(e.lines()[1]).toBe("‸");

    await clickOn(await findShown(".editor-snapshot-title", "Source"));
    expect(onDocSnapshotClicked.mock.lastCall?.[2]).toMatchObject({ meta: { title: "Source" } });
  });

  test("that is damaged keeps its data", async () => {
    const e = await openEditor([embedOf("snapshot", { doc: "{" })]);
    expect(e.editor.getEmbedBlockEmbedData(e.block(0))).toEqual({ doc: "{" });
  });
});

describe("a chart", () => {
  const bars = { type: "bar", data: { labels: ["a"], datasets: [{ data: [1] }] } };
  const liveCharts = () => Object.keys((window as { Chart?: typeof Chart }).Chart?.instances ?? {}).length;

  test("is drawn from the host's data, gives way to the next source, and ends with the editor", async () => {
    const onGetChartJsData = vi.fn().mockResolvedValue(bars);
    const e = await openEditor(["‸"], { callbacks: { onGetChartJsData } });
    const block = e.editor.insertChart(e.editor.rootContainer(), 0, "callback:sales", { width: "50%", height: 200 });
    await clickOn(await drawnEmbed(e));
    expect(onGetChartJsData).toHaveBeenCalledWith(e.editor, "sales");
    expect(e.editor.getSelectionDetail()).toMatchObject({ startBlock: block, collapsed: false });
    expect(e.editor.getEmbedBlockEmbedData(block)).toMatchObject({ width: "50%", height: 200 });

    e.editor.updateEmbedData(block, { src: JSON.stringify(bars) });
    expect((await drawnEmbed(e)).childElementCount).toBe(1);
    expect(liveCharts()).toBe(1);
    e.editor.destroy();
    expect(liveCharts()).toBe(0);
  });

  test.each(["{", "http://localhost:1/chart.json", '{"type":"none","data":{"datasets":[{}]}}'])(
    "shows why %s cannot be drawn",
    async (src) => {
      const e = await openEditor([embedOf("chartjs", { src })]);
      const element = await drawnEmbed(e);
      expect([...element.children].map(({ className }) => className)).toEqual(["chartjs-error"]);
    },
  );
});
