/*
 * Runs the built worker in a real browser, with real grammars. The first test sends no "init", so
 * the worker uses its own default addresses; the second offers it a script whose digest cannot
 * match.
 */
import { expect, onTestFinished, test } from "vitest";
import { LANGUAGES } from "../../../../commons/index.ts";
import { HIGHLIGHT_WORKER_URL } from "../../utils/packagedScripts.ts";
import type { HighlightResult, HighlightWorkerMessage } from "./HighlightWorkerMessage.ts";

function startWorker() {
  const worker = new Worker(HIGHLIGHT_WORKER_URL);
  onTestFinished(() => worker.terminate());
  const replies: HighlightResult[] = [];
  worker.addEventListener("message", ({ data }: MessageEvent<HighlightResult>) => replies.push(data));
  const post = (message: HighlightWorkerMessage) => worker.postMessage(message);
  // The language doubles as the id, so the list of answered ids shows which languages came back,
  // and in what order.
  const ask = (language: string, code = "let a") => post({ type: "highlight", id: language, language, code });
  const answered = () => replies.map(({ id }) => id);
  return { post, ask, replies, answered };
}

test("every language of the table has a grammar, and one without does not stop the worker", async () => {
  const { ask, answered } = startWorker();
  const keys = LANGUAGES.filter(({ name }) => name !== "-" && name !== "Plain Text").map(({ key }) => key);
  for (const key of ["nonesuch", ...keys, "js"]) ask(key);
  // Each grammar is a request of its own, so each gets the whole patience.
  for (const key of [...keys, "js"]) await expect.poll(answered).toContain(key);
  // Exact equality also proves that "nonesuch" got no answer and that the replies kept the order
  // of the requests.
  expect(answered()).toEqual([...keys, "js"]);
});

test("a script with other bytes never runs", async () => {
  const { post, ask, replies } = startWorker();
  const forged = URL.createObjectURL(new Blob([`postMessage({ id: "forged" })`], { type: "text/javascript" }));
  post({ type: "init", scripts: [forged] });
  ask("js");
  // Silence proves nothing by itself, so a second worker's answer to the same request shows that
  // there was time for one.
  const control = startWorker();
  control.ask("js");
  await expect.poll(control.answered).toEqual(["js"]);
  expect(replies).toEqual([]);
});
