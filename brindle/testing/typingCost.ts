import { median } from "es-toolkit";
import { delay } from "../../base/index.ts";
import { pressKey, sendToBrowser } from "./input.ts";

const TYPED = "thequickbrownfoxjumpsoverthelazydog";
const KEY_PAUSE_MS = 100;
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
  const painted: number[] = [];
  const onKey = ({ timeStamp }: Event) =>
    requestAnimationFrame(() => setTimeout(() => painted.push(performance.now() - timeStamp)));
  window.addEventListener("keydown", onKey, { capture: true });
  const keys = [];
  for (const key of TYPED) keys.push(await measure(() => pressKey(key).then(() => delay(KEY_PAUSE_MS))));
  window.removeEventListener("keydown", onKey, { capture: true });
  const pause = await measure(() => new Promise((resolve) => setTimeout(resolve, PAUSE_MS)));
  await sendToBrowser("Performance.disable");
  const cpu = `processor ${median(keys).toFixed(1)} ms a key and ${pause.toFixed(1)} ms in the pause after them`;
  console.log(`${name}: ${median(painted).toFixed(1)} ms from a key to its frame (median); ${cpu}`);
}
