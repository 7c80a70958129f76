import { median } from "es-toolkit";
import { pressKey, sendToBrowser } from "./input.ts";

const TYPED = "thequickbrownfoxjumpsoverthelazydog";
/** Long enough for what waits for a pause, such as the colours of code. */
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

/** Types at the caret, and prints what that has cost. */
export async function reportTypingCost(name: string): Promise<void> {
  await sendToBrowser("Performance.enable", { timeDomain: "threadTicks" });
  const keys = [];
  for (const key of TYPED) keys.push(await measure(() => pressKey(key)));
  const pause = await measure(() => new Promise((resolve) => setTimeout(resolve, PAUSE_MS)));
  await sendToBrowser("Performance.disable");
  console.log(`${name}: ${median(keys).toFixed(1)} ms a key (median), ${pause.toFixed(1)} ms in the pause after them`);
}
