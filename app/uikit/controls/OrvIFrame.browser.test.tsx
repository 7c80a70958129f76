import { createRef } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { renderPage } from "../../testing/renderPage.tsx";
import { OrvIFrame, type OrvIFrameHandle } from "./OrvIFrame.tsx";

/** Answers "ask", stays silent otherwise, and greets with the right key and a wrong one. Its fragment holds the query. */
const PAGE = `<script>
  onmessage = ({ data }) => data.type === "ask" && parent.postMessage({ ...data, type: "MESSAGE_RESULT", result: data.data * 2 });
  for (const frameKey of ["other", "twin"]) parent.postMessage({ type: "hello", data: location.hash, frameKey });
</script>`;

test("an owner hears only its own frame, and gets answers or a time-out", async () => {
  const address = URL.createObjectURL(new Blob([PAGE], { type: "text/html" }));
  const [first, second] = [vi.fn(), vi.fn()];
  const handle = createRef<OrvIFrameHandle>();
  renderPage(
    <>
      <OrvIFrame src={`${address}#one`} frameKey="twin" title="one" onMessage={first} ref={handle} />
      <OrvIFrame src={`${address}#two?a=1`} frameKey="twin" title="two" onMessage={second} />
    </>,
  );
  await vi.waitFor(() => [first, second].forEach((heard) => expect(heard).toHaveBeenCalled()), 30_000);

  // On the real clock, a busy machine could let the time-out overtake the answer.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await expect(handle.current?.postMessageWithResult({ type: "ask", data: 21 })).resolves.toBe(42);
  const unanswered = handle.current?.postMessageWithResult({ type: "sleep" });
  vi.advanceTimersByTime(1000);
  await expect(unanswered).rejects.toThrow("postMessageWithResult timeout");
  expect(first.mock.calls).toEqual([[{ type: "hello", data: "#one?frameKey=twin", frameKey: "twin" }]]);
  expect(second.mock.calls).toEqual([[{ type: "hello", data: "#two?a=1&frameKey=twin", frameKey: "twin" }]]);
});
