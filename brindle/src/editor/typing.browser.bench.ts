// The editor beside a bare editable element with the same paragraphs, in the middle of notes of growing length.
import { median, sumBy } from "es-toolkit";
import { test } from "vitest";
import { pressKey, sendToBrowser } from "../../testing/input.ts";
import { createHost, TEST_AUTH, TestEditor } from "../../testing/openEditor.ts";
import { createLongDoc, paragraphText } from "../../testing/sampleDocs.ts";
import { createEditorPromise } from "./createEditor.ts";

const SIZES = [200, 1000, 5000, 20_000];
const TYPED = "the quick brown fox jumps over";
const OPENINGS = 3;
/** Longer than the editor's delayed work after a key, so that all of it is counted. */
const PAUSE_MS = 130;

interface Subject {
  /** Builds the note; answers how to take it down again. */
  open(host: HTMLElement): Promise<() => void>;
  placeCaret(): Promise<void>;
  name: "bare" | "editor";
}

function afterPaint(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
}

/** Processor time of the page's thread in ms, which other work on the machine hardly disturbs. */
async function readCounters() {
  const { metrics } = (await sendToBrowser("Performance.getMetrics")) as { metrics: { name: string; value: number }[] };
  const read = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? Number.NaN;
  return {
    cpu: read("TaskDuration") * 1000,
    script: read("ScriptDuration") * 1000,
    heapMb: read("JSHeapUsedSize") / 1e6,
  };
}

/** `work` answers the time at which it began. */
async function measure(work: () => Promise<number>) {
  const before = await readCounters();
  const startedAt = await work();
  const wall = performance.now() - startedAt;
  await new Promise((resolve) => setTimeout(resolve, PAUSE_MS));
  await afterPaint();
  const after = await readCounters();
  return { wall, cpu: after.cpu - before.cpu, script: after.script - before.script };
}

async function measureKeys(keys: Iterable<string>) {
  const samples = [];
  for (const key of keys) {
    const painted = new Promise<number>((resolve) => {
      const onKey = ({ timeStamp }: Event) => void afterPaint().then(() => resolve(timeStamp));
      window.addEventListener("keydown", onKey, { capture: true, once: true });
    });
    let pressed = Promise.resolve();
    samples.push(await measure(() => ((pressed = pressKey(key)), painted)));
    await pressed;
  }
  return summarize(samples);
}

function summarize(samples: { wall: number; cpu: number; script: number }[]) {
  const of = (field: "wall" | "cpu" | "script") => median(samples.map((sample) => sample[field]));
  return { wall: of("wall"), cpu: of("cpu"), script: of("script") };
}

function createBare(blockCount: number): Subject {
  const element = document.createElement("div");
  element.contentEditable = "true";
  element.spellcheck = false;
  element.style.cssText = "white-space: pre-wrap; font: 15px/1.6 sans-serif";
  const texts = Array.from({ length: blockCount }, (_, index) => paragraphText(index));
  return {
    name: "bare",
    open(host) {
      for (const text of texts) element.appendChild(document.createElement("p")).textContent = text;
      host.append(element);
      return Promise.resolve(() => (element.remove(), element.replaceChildren()));
    },
    placeCaret() {
      const middle = element.children[blockCount / 2];
      element.focus();
      middle?.scrollIntoView({ block: "center" });
      document.getSelection()?.collapse(middle?.firstChild ?? null, 10);
      return afterPaint();
    },
  };
}

function createEdited(blockCount: number): Subject {
  const initLocalData = createLongDoc(blockCount);
  let opened: TestEditor | undefined;
  return {
    name: "editor",
    async open(host) {
      opened = new TestEditor(await createEditorPromise(host, { initLocalData }, TEST_AUTH));
      return opened.editor.destroy;
    },
    async placeCaret() {
      opened?.block(blockCount / 2).scrollIntoView({ block: "center" });
      await opened?.select(blockCount / 2, 10);
    },
  };
}

async function readHeapMb(): Promise<number> {
  // The browser lets go of removed elements only with a later frame.
  for (let round = 0; round < 2; round++) {
    await sendToBrowser("HeapProfiler.collectGarbage");
    await afterPaint();
  }
  return (await readCounters()).heapMb;
}

async function run(subject: Subject, blockCount: number): Promise<string> {
  const host = createHost();
  const emptyMb = await readHeapMb();
  const openings = [];
  let close = () => {};
  for (let round = 0; round < OPENINGS; round++) {
    close();
    await afterPaint();
    const open = async () => {
      const startedAt = performance.now();
      close = await subject.open(host);
      await afterPaint();
      return startedAt;
    };
    openings.push(await measure(open));
  }
  const heapMb = (await readHeapMb()) - emptyMb;

  await subject.placeCaret();
  // A key that does nothing shows what the measuring itself costs.
  const idle = await measureKeys(Array.from({ length: 9 }, () => "Escape"));
  const key = await measureKeys(TYPED);
  // In turns, because the browser undoes a row of Enters at once.
  const turns = [];
  for (let turn = 0; turn < 5; turn++) {
    turns.push({ enter: await measureKeys(["Enter"]), undo: await measureKeys(["Control+z"]) });
  }
  const enter = summarize(turns.map((turn) => turn.enter));
  const undo = summarize(turns.map((turn) => turn.undo));
  // The browser's own bold takes minutes in a long note.
  const bolds = subject.name === "editor" || blockCount <= 1000;
  const bold = bolds ? [await measureKeys(["Control+a"]), await measureKeys(["Control+b"])] : [];
  close();
  host.remove();

  const both = ({ wall, cpu }: { wall: number; cpu: number }) => `${wall.toFixed(1)} (${(cpu - idle.cpu).toFixed(1)})`;
  const sum = (field: "wall" | "cpu") => sumBy(bold, (sample) => sample[field]);
  const cells = [both(summarize(openings)), both(key), (key.script - idle.script).toFixed(2), both(enter), both(undo)];
  const boldCell = bolds ? both({ wall: sum("wall"), cpu: sum("cpu") }) : "-";
  return `| ${[blockCount, subject.name, ...cells, boldCell, heapMb.toFixed(1)].join(" | ")} |`;
}

test("opening and typing", async () => {
  await sendToBrowser("Performance.enable", { timeDomain: "threadTicks" });
  const rows = [];
  for (const size of SIZES) rows.push(await run(createBare(size), size), await run(createEdited(size), size));
  const head = "| blocks | in | open | key | script per key | Enter | undo | select all, bold | script heap MB |";
  console.log(["Medians in ms until the frame is painted (processor time in brackets)", head, ...rows].join("\n"));
});
