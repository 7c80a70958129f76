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
  body.innerHTML = `<pre>${"word ".repeat(200)}${"x".repeat(500)}</pre><table style="width: 2000px"><td>a</td></table>`;
  await reportWhenComplete(page, false);
  expect(body.scrollWidth).toBe(body.clientWidth);
});
