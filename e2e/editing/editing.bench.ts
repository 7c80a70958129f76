import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { expect, onTestFinished, test } from "vitest";
import { WebSocket } from "ws";
import { delay } from "../../base/index.ts";
import type { EditorAuth } from "../../brindle/index.ts";
import { createTeam } from "../../brindle/testing/serverAccounts.ts";
import { editTextOp, text2doc } from "../../commons/index.ts";
import { EditorBrowser } from "./EditorBrowser.ts";
import { ServerProcess } from "./ServerProcess.ts";

const KEYS = 60;
const KEY_PAUSE_MS = 150;

function spread(values: number[]): string {
  const sorted = values.toSorted((a, b) => a - b);
  const at = (share: number) => sorted[Math.floor(share * (sorted.length - 1))]?.toFixed(1);
  return `median ${at(0.5)} ms, 95 % ${at(0.95)} ms`;
}

/** A writer without an editor: it sends one operation at a time and follows the version. */
class Robot {
  v = 0;
  onOp: (frame: { src: string; seq: number }) => void = () => {};
  private seq = 0;
  private acknowledge = () => {};

  private constructor(
    private readonly ws: WebSocket,
    private readonly auth: EditorAuth,
    readonly name: string,
  ) {}

  static async connect(editorUrl: string, auth: EditorAuth): Promise<Robot> {
    const ws = new WebSocket(`${editorUrl}/${auth.appId}/${auth.docId}`);
    onTestFinished(() => ws.terminate());
    await once(ws, "open");
    const robot = new Robot(ws, auth, crypto.randomUUID());
    await new Promise<void>((resolve) => {
      ws.on("message", (text: Buffer) => {
        const frame = JSON.parse(text.toString()) as {
          a: string;
          v: number;
          src: string;
          seq: number;
          data?: { v: number };
        };
        robot.v = Math.max(robot.v, frame.a === "op" ? frame.v + 1 : (frame.data?.v ?? 0));
        if (frame.a === "s") resolve();
        if (frame.a === "op" && frame.src === robot.name) robot.acknowledge();
        else if (frame.a === "op") robot.onOp(frame);
      });
      robot.send({ a: "hs", id: robot.name, auth });
      robot.send({ a: "s" });
    });
    return robot;
  }

  get nextWrite(): string {
    return `${this.name}/${this.seq + 1}`;
  }

  write(write: object): Promise<void> {
    this.send({ a: "op", v: this.v, seq: ++this.seq, ...write });
    return new Promise((resolve) => (this.acknowledge = resolve));
  }

  private send(frame: object): void {
    this.ws.send(JSON.stringify({ ...frame, c: this.auth.appId, d: this.auth.docId }));
  }
}

async function createNote(blocks: number) {
  const server = await ServerProcess.start();
  const team = await createTeam(server.url, { ann: "w", bob: "w" });
  const docId = crypto.randomUUID();
  const [ann, bob] = [await team.authFor("ann", docId), await team.authFor("bob", docId)];
  const lines = Array.from(
    { length: blocks },
    (_, index) => `Paragraph ${index} of a long note, with about as many words as such a line has.`,
  );
  const robot = await Robot.connect(team.editorUrl, bob);
  await robot.write({ create: { type: "ot-json1", data: text2doc(lines.join("\n")) } });
  return { server, team, ann, bob, robot };
}

async function scriptMs({ page }: EditorBrowser): Promise<() => Promise<number>> {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const read = async () =>
    1000 *
    ((await session.send("Performance.getMetrics")).metrics.find(({ name }) => name === "ScriptDuration")?.value ?? 0);
  const start = await read();
  return async () => (await read()) - start;
}

test.each([200, 5000, 20_000])("a key until it stands in the other browser, %i blocks", async (blocks) => {
  const { server, ann, bob } = await createNote(blocks);
  const [writer, watcher] = await Promise.all([EditorBrowser.start(server.url), EditorBrowser.start(server.url)]);
  await Promise.all([writer.open(ann, blocks / 2), watcher.open(bob, blocks / 2 + 1)]);
  const pressed = await writer.page.evaluateHandle(() => {
    const times: number[] = [];
    addEventListener("keydown", () => times.push(Date.now()), true);
    return times;
  });
  const shown = await watcher.page.evaluateHandle((index) => {
    const times: number[] = [];
    const block = window.testEditor.getBlockByIndex(window.testEditor.rootContainer(), index);
    new MutationObserver(() => {
      while (times.length < block.textContent.replaceAll(/[^z]/g, "").length) times.push(Date.now());
    }).observe(block, { subtree: true, childList: true, characterData: true });
    return times;
  }, blocks / 2);
  await delay(2000);

  const script = await scriptMs(writer);
  await writer.page.keyboard.type("z".repeat(KEYS), { delay: KEY_PAUSE_MS });
  await expect.poll(() => shown.jsonValue()).toHaveLength(KEYS);
  const pressedAt = await pressed.jsonValue();
  const delays = (await shown.jsonValue()).map((time, index) => time - (pressedAt[index] ?? 0));
  console.log(
    `${blocks} blocks: ${spread(delays)}; the writer's script per key, storing included: ${((await script()) / KEYS).toFixed(1)} ms`,
  );
});

test("20 clients type five keys a second each in a note of 5,000 blocks", async () => {
  const { server, team, ann, bob } = await createNote(5000);
  const watcher = await EditorBrowser.start(server.url);
  await watcher.open(ann, 2500);
  const robots = await Promise.all(Array.from({ length: 20 }, () => Robot.connect(team.editorUrl, bob)));
  const sentAt = new Map<string, number>();
  const delays: number[] = [];
  for (const robot of robots)
    robot.onOp = ({ src, seq }) => delays.push(performance.now() - (sentAt.get(`${src}/${seq}`) ?? 0));
  const usage = () =>
    execFileSync("ps", ["-o", "rss=,cputimes=", "-p", String(server.pid)])
      .toString()
      .trim()
      .split(/\s+/)
      .map(Number);

  const [, cpuBefore = 0] = usage();
  const script = await scriptMs(watcher);
  const start = performance.now();
  await Promise.all(
    robots.map(async (robot, index) => {
      for (let key = 0; key < 150; key++) {
        sentAt.set(robot.nextWrite, performance.now());
        await Promise.all([
          robot.write({ op: editTextOp("blocks", 2490 + index, [{ insert: "z" }]) }),
          delay(100 + Math.random() * 200),
        ]);
      }
    }),
  );
  const elapsedS = (performance.now() - start) / 1000;
  const [rssKb = 0, cpuAfter = 0] = usage();
  await expect.poll(async () => (await watcher.texts()).join("").replaceAll(/[^z]/g, "").length).toBe(3000);
  const serverLoad = `${Math.round(rssKb / 1024)} MB, ${Math.round((100 * (cpuAfter - cpuBefore)) / elapsedS)} % of a core`;
  console.log(
    `to the other clients: ${spread(delays)}; server: ${serverLoad}; a watching editor's script: ${Math.round((await script()) / 10 / elapsedS)} %`,
  );
});

test("a note of 5,000 blocks with 3,000 offline operations, and 300 of others", async () => {
  const { server, ann, robot } = await createNote(5000);
  const browser = await EditorBrowser.start(server.url);
  await browser.open(ann, 0);
  await browser.page.evaluate(async () => {
    const { testEditor: editor } = window;
    editor.setOffline(true);
    for (let edit = 0; edit < 3000; edit++)
      await editor.doc?.submitRichTextBlockOps("blocks", (edit * 7) % 5000, [{ insert: "z" }]);
    editor.destroy();
  });
  for (let edit = 0; edit < 300; edit++) await robot.write({ op: editTextOp("blocks", edit * 13, [{ insert: "q" }]) });
  await delay(2000);

  await browser.newPage();
  const openMs = await browser.open(ann, 0, { offline: true });
  await delay(1000);
  const mergeMs = await browser.page.evaluate(() => {
    const start = performance.now();
    window.testEditor.setOffline(false);
    return new Promise<number>((resolve) =>
      window.testEditor.doc?.onNothingPending(() => resolve(performance.now() - start)),
    );
  });
  const text = (await browser.texts()).join("");
  expect([text.replaceAll(/[^z]/g, "").length, text.replaceAll(/[^q]/g, "").length]).toEqual([3000, 300]);
  console.log(`opened in ${Math.round(openMs)} ms; connected, merged and confirmed in ${Math.round(mergeMs)} ms`);
});
