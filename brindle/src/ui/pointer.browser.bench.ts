// What the handle, the tooltips and the text toolbar cost while the pointer moves through a long note.
import { median, range } from "es-toolkit";
import { test } from "vitest";
import { page } from "vitest/browser";
import { sendToBrowser } from "../../testing/input.ts";
import { openEditor } from "../../testing/openEditor.ts";
import { movePointer, sendPointerEvent } from "../../testing/pointer.ts";
import { createLongDoc } from "../../testing/sampleDocs.ts";

const PATH = range(60).map((step) => ({ x: 100 + step * 8, y: 60 + step * 8 }));

/** Processor time of the page's thread in ms, which other work on the machine hardly disturbs. */
async function readCounters() {
  const { metrics } = (await sendToBrowser("Performance.getMetrics")) as { metrics: { name: string; value: number }[] };
  const read = (name: string) => (metrics.find((metric) => metric.name === name)?.value ?? Number.NaN) * 1000;
  return { script: read("ScriptDuration"), all: read("TaskDuration") };
}

async function measure(steps: (() => unknown)[]): Promise<string> {
  const samples = [];
  for (const step of steps) {
    const before = await readCounters();
    await step();
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 12)));
    const after = await readCounters();
    samples.push({ script: after.script - before.script, all: after.all - before.all });
  }
  const scripts = samples.map(({ script }) => script);
  const figures = [median(scripts), Math.max(...scripts), median(samples.map(({ all }) => all))];
  return figures.map((ms) => ms.toFixed(1)).join(" / ");
}

test.each([200, 5000])("the pointer in a note of %i blocks", async (size) => {
  await page.viewport(820, 640);
  await sendToBrowser("Performance.enable", { timeDomain: "threadTicks" });
  const e = await openEditor(createLongDoc(size));
  e.block(size / 2).scrollIntoView();
  const held = { button: "left", buttons: 1, clickCount: 1 };
  const moves = PATH.map((point) => () => movePointer(point));

  const idle = await measure(PATH.map(() => () => sendToBrowser("Browser.getVersion")));
  const hover = await measure(moves);
  const typeAt = (index: number) => (index === 0 ? "mousePressed" : index < 59 ? "mouseMoved" : "mouseReleased");
  const drag = await measure(PATH.map((point, index) => () => sendPointerEvent(typeAt(index), point, held)));
  await e.select(0, 0, size - 1, -1);
  const toolbar = await measure([() => e.editor.updateTextToolbar(true), ...moves]);
  const rows = Object.entries({ "measuring alone": idle, hover, drag, "toolbar over all": toolbar });
  const head = `${size} blocks, ms per step: median script / worst script / median of all work`;
  console.log([head, ...rows.map((row) => row.join(": "))].join("\n"));
});
