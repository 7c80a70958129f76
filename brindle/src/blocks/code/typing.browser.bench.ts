// A key in the middle of 500 coloured lines of code, beside one in the middle of 500 paragraphs.
import { median } from "es-toolkit";
import { expect, test } from "vitest";
import { codeLine, createCodeDoc, selectInCode, tokens } from "../../../testing/code.ts";
import { pressKey, sendToBrowser } from "../../../testing/input.ts";
import { openEditor } from "../../../testing/openEditor.ts";

const LINES = Array.from({ length: 500 }, (_, index) => `const depth${index} = sound("line", ${index}); // fathoms`);
const TYPED = "thequickbrownfoxjumpsoverthelazydog";
/** Long enough for the colours to be asked for and to come. */
const PAUSE_MS = 2000;

/** Processor time of the page's thread, which other work on the machine disturbs least. */
async function readCpuMs(): Promise<number> {
  const { metrics } = (await sendToBrowser("Performance.getMetrics")) as { metrics: { name: string; value: number }[] };
  return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? Number.NaN) * 1000;
}

async function measure(work: () => Promise<unknown>): Promise<number> {
  const before = await readCpuMs();
  await work();
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return (await readCpuMs()) - before;
}

async function report(name: string): Promise<void> {
  await sendToBrowser("Performance.enable", { timeDomain: "threadTicks" });
  const keys = [];
  for (const key of TYPED) keys.push(await measure(() => pressKey(key)));
  const pause = await measure(() => new Promise((resolve) => setTimeout(resolve, PAUSE_MS)));
  await sendToBrowser("Performance.disable");
  console.log(`${name}: ${median(keys).toFixed(1)} ms a key (median), ${pause.toFixed(1)} ms in the pause after them`);
}

test("typing in paragraphs", async () => {
  const e = await openEditor(LINES);
  e.block(250).scrollIntoView({ block: "center" });
  await e.select(250, 8);
  await report("paragraphs");
});

test("typing in code", async () => {
  const e = await openEditor(createCodeDoc(LINES, "js"));
  await expect.poll(() => tokens(e, "keyword"), { timeout: 60_000 }).toHaveLength(LINES.length);
  codeLine(e, 250).scrollIntoView({ block: "center" });
  await selectInCode(e, 250, 8);
  await report("code");
});
