import { median } from "es-toolkit";
import { delay } from "../../base/index.ts";
import { pressKey, sendToBrowser } from "./input.ts";
import type { TestEditor } from "./openEditor.ts";

const ROUNDS = 8;
const KEY_PAUSE_MS = 100;
const SETTLE_MS = 400;
/** Long enough for what waits for a pause, such as the colours of code. */
const PAUSE_MS = 1200;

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

/** Somewhere to type, with the times in ms that have been measured there. */
export class TypingPlace {
  readonly painted: number[] = [];
  readonly keys: number[] = [];
  readonly pauses: number[] = [];

  /** @param placeCaret Also scrolls it into view. */
  constructor(
    readonly name: string,
    readonly e: TestEditor,
    private readonly placeCaret: () => Promise<unknown>,
    private readonly typed = "the quick brown fox jumps",
  ) {}

  /** Leaves the text as it was. */
  async typeRound(): Promise<void> {
    await this.placeCaret();
    await delay(SETTLE_MS);
    const onKey = ({ timeStamp }: Event) =>
      requestAnimationFrame(() => setTimeout(() => this.painted.push(performance.now() - timeStamp)));
    window.addEventListener("keydown", onKey, { capture: true });
    for (const key of this.typed) this.keys.push(await measure(() => pressKey(key).then(() => delay(KEY_PAUSE_MS))));
    window.removeEventListener("keydown", onKey, { capture: true });
    this.pauses.push(await measure(() => delay(PAUSE_MS)));
    await this.e.press(...Array.from(this.typed, () => "Backspace"));
  }
}

/** Prints what a key costs in each place. They take turns, so that the machine's other work meets them alike. */
export async function compareTypingCost(base: TypingPlace, other: TypingPlace): Promise<void> {
  await sendToBrowser("Performance.enable", { timeDomain: "threadTicks" });
  for (let round = 0; round < ROUNDS; round++) {
    for (const place of [base, other]) {
      for (const { e } of [base, other]) e.editor.editorElement.hidden = e !== place.e;
      await place.typeRound();
    }
  }
  await sendToBrowser("Performance.disable");
  const labels = { painted: "from a key to its frame", keys: "processor time per key", pauses: "in the pause after" };
  for (const times of ["painted", "keys", "pauses"] as const) {
    const [ours, theirs] = [median(other[times]), median(base[times])];
    const figures = `${other.name} ${ours.toFixed(2)} ms, ${base.name} ${theirs.toFixed(2)} ms`;
    console.log(`${labels[times]}: ${figures} (${(ours / theirs).toFixed(2)})`);
  }
}
