import { expect, test } from "vitest";
import { delay } from "../../base/index.ts";
import type { EditorAuth } from "../../brindle/index.ts";
import { createTeam } from "../../brindle/testing/serverAccounts.ts";
import { docData2Text, text2doc, type DocData } from "../../commons/index.ts";
import { EditorBrowser } from "./EditorBrowser.ts";
import { ServerProcess } from "./ServerProcess.ts";

/** KILL_ROUNDS=100 makes a long run of it. */
const ROUNDS = Number(process.env.KILL_ROUNDS ?? 3);
const VICTIMS = ["tab", "server", "browser", "server and browser"] as const;
const TYPING_MS = 1000;

/** Types letters until it is stopped or its page dies. */
class Typist {
  text = "";
  private typing: Promise<void> | undefined;

  constructor(private readonly browser: EditorBrowser) {}

  start(): void {
    const { keyboard } = this.browser.page;
    const type = async () => {
      do {
        const key = String.fromCharCode(97 + Math.floor(Math.random() * 26));
        this.text += key;
        await keyboard.press(key);
        await delay(Math.random() * 40);
      } while (this.typing);
    };
    // A page that dies takes no more keys, which is the point.
    this.typing = type().catch(() => {});
  }

  async stop(): Promise<void> {
    const { typing } = this;
    this.typing = undefined;
    await typing;
  }
}

/** The first line of the note as the browser has it on disk. */
async function storedText({ page }: EditorBrowser, auth: EditorAuth): Promise<string> {
  const data = await page.evaluate(
    ({ appId, docId, userId }) => window.Brindle.getOfflineDocData(appId, docId, userId),
    auth,
  );
  return (data && docData2Text(data).split("\n")[0]) ?? "";
}

// That a key is stored within a second is held by the walk, on a clock that no busy machine can slow down.
test(
  "killing the tab, the browser or the server costs no key that was stored while the typing went on",
  { timeout: 120_000 + ROUNDS * 60_000 },
  async () => {
    const server = await ServerProcess.start();
    const team = await createTeam(server.url, { ann: "w", bob: "w" });
    const docId = crypto.randomUUID();
    const [annAuth, bobAuth] = [await team.authFor("ann", docId), await team.authFor("bob", docId)];
    const [annBrowser, bobBrowser] = await Promise.all([
      EditorBrowser.start(server.url),
      EditorBrowser.start(server.url),
    ]);
    const onServer = async () => {
      const response = await fetch(`${server.url}/editor/${team.kbGuid}/${docId}/versions/latest`, {
        headers: { "x-brindle-token": annAuth.token },
      });
      return docData2Text(JSON.parse(((await response.json()) as { data: string }).data) as DocData).split("\n");
    };
    await annBrowser.open(annAuth, 0, { template: text2doc("\n"), templateValues: {} });
    await expect.poll(onServer).toEqual(["", ""]);
    await bobBrowser.open(bobAuth, 1);

    // Bob is never killed: all that he types must be there.
    const [ann, bob] = [new Typist(annBrowser), new Typist(bobBrowser)];
    let lostKeys = 0;
    for (let round = 0; round < ROUNDS; round++) {
      const victim = VICTIMS[round % VICTIMS.length] ?? "tab";
      for (const typist of [ann, bob]) typist.start();
      await delay(TYPING_MS + Math.random() * 700);
      if (victim.startsWith("server")) {
        await server.kill();
        await delay(Math.random() * 700);
      }
      const due = ann.text.length;
      await expect.poll(async () => (await storedText(annBrowser, annAuth)).length).toBeGreaterThanOrEqual(due);
      await delay(Math.random() * 700);
      if (victim !== "server") await annBrowser.kill(victim === "tab" ? "tab" : "browser");
      await Promise.all([ann.stop(), bob.stop()]);

      if (victim !== "server") {
        await annBrowser.newPage();
        await annBrowser.open(annAuth, 0);
      }
      if (victim.startsWith("server")) await server.restart();
      // An edit that had gone out but was not stored yet comes back from the server.
      await expect.poll(async () => (await onServer()).join("\n") === (await annBrowser.texts()).join("\n")).toBe(true);
      const [kept = ""] = await annBrowser.texts();
      expect(kept, `round ${round}, ${victim}`).toBe(ann.text.slice(0, kept.length));
      expect(kept.length, `round ${round}, ${victim}`).toBeGreaterThanOrEqual(
        victim === "server" ? ann.text.length : due,
      );
      console.log(`kill ${round + 1}, ${victim}: ${ann.text.length - kept.length} keys lost`);
      lostKeys += ann.text.length - kept.length;
      ann.text = kept;
      await annBrowser.page.evaluate(() =>
        window.testEditor.selectBlock(window.testEditor.getBlockByIndex(window.testEditor.rootContainer(), 0), -1),
      );
    }

    for (const read of [onServer, () => annBrowser.texts(), () => bobBrowser.texts()])
      await expect.poll(read).toEqual([ann.text, bob.text]);
    console.log(
      `${ROUNDS} kills while ${ann.text.length + bob.text.length} keys were typed; ${lostKeys} keys were lost`,
    );
  },
);
