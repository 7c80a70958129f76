import { expect, onTestFinished, test, vi } from "vitest";
import { outlastSilences } from "./outlastSilences.ts";

test("a download fails when nothing comes by five more connections", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const openSilent = ({ signal }: AbortController) =>
    new ReadableStream<Uint8Array>({
      start: (controller) => signal.addEventListener("abort", () => controller.error(signal.reason)),
    });
  const askForRest = vi.fn((_start: number, next: AbortController) =>
    Promise.resolve(new Response(openSilent(next), { status: 206 })),
  );
  const first = new AbortController();
  const reading = new Response(outlastSilences(openSilent(first), first, askForRest)).text();
  const failure = expect(reading).rejects.toThrow("aborted");
  await vi.advanceTimersByTimeAsync(600_000);
  await failure;
  expect(askForRest).toHaveBeenCalledTimes(5);
});
