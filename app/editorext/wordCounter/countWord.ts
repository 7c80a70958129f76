import { countWords, type WordCountResult } from "./countWords.ts";

/** One for the page, made at the first count. */
let worker: Worker | undefined;

/** Counts off the page's thread. Answers come in the order of the requests. */
export async function countWord(text: string): Promise<WordCountResult> {
  const counter = (worker ??= new Worker(new URL("./word_counter_worker.ts", import.meta.url), { type: "module" }));
  const { port1, port2 } = new MessageChannel();
  const request = new AbortController();
  try {
    const answer = await new Promise<string>((resolve, reject) => {
      const fail = () => {
        // One whose script did not load would never answer again.
        if (worker === counter) worker = undefined;
        counter.terminate();
        reject(new Error("the word counter failed"));
      };
      counter.addEventListener("error", fail, { signal: request.signal });
      port1.addEventListener("message", ({ data }: MessageEvent<string>) => resolve(data));
      port1.start();
      counter.postMessage({ type: "countWord", text }, [port2]);
    });
    return answer ? (JSON.parse(answer) as WordCountResult) : countWords();
  } finally {
    request.abort();
    port1.close();
  }
}
