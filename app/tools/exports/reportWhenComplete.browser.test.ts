import { expect, onTestFinished, test, vi } from "vitest";
import { reportWhenComplete } from "./reportWhenComplete.ts";

test("long lines and wide tables of a legacy note are fitted, since nobody can scroll a picture", async () => {
  vi.stubGlobal("orvApp", { windowManager: { sendMessage: vi.fn() } });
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
    <p style="white-space: nowrap">${"word ".repeat(200)}</p><div style="width: 900px">word</div>`;
  await reportWhenComplete(page, false);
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
  ]);
});
