import { expect, onTestFinished, test, vi } from "vitest";
import { reportWhenComplete } from "./reportWhenComplete.ts";

test("long lines and wide tables of a legacy note are fitted, since nobody can scroll a picture", async () => {
  const sendMessage = vi.fn();
  vi.stubGlobal("orvApp", { windowManager: { sendMessage } });
  const page = document.body.appendChild(document.createElement("div"));
  const frame = document.createElement("iframe");
  page.append(frame);
  onTestFinished(() => {
    page.remove();
    vi.unstubAllGlobals();
  });
  const body = frame.contentDocument?.body ?? expect.unreachable();
  const cells = "<td>a long word</td>".repeat(30);
  body.innerHTML = `<pre>${"word ".repeat(200)}${"x".repeat(500)}</pre>
    <div><table style="width: 2000px"><td>a</td></table><table>${cells}</table><p>text</p></div>
    <p style="white-space: nowrap">${"word ".repeat(200)}</p><div style="width: 900px">word</div>
    <div style="overflow: auto; height: 9px"><table>${cells}</table></div>`;
  // As the page does when it has broken its lines, which takes a while on a busy computer.
  const getPageHeight = () => body.parentElement?.offsetHeight ?? 0;
  setTimeout(() => (frame.style.height = `${getPageHeight()}px`), 700);
  await reportWhenComplete(page, false);
  expect(frame.clientHeight).toBe(getPageHeight());
  expect(sendMessage.mock.lastCall?.[1]).toBeGreaterThanOrEqual(getPageHeight());
  expect(body.scrollWidth).toBe(body.clientWidth);
  // What fits keeps its size.
  expect([...body.querySelectorAll<HTMLElement>("body > *, div > *")].map(({ style }) => style.zoom !== "")).toEqual([
    false,
    false,
    false,
    true,
    false,
    false,
    false,
    false,
    true,
  ]);
  const scroller = body.lastElementChild ?? expect.unreachable();
  expect([scroller.scrollWidth, scroller.scrollHeight]).toEqual([scroller.clientWidth, scroller.clientHeight]);
});
