import { expect, onTestFinished, test, vi } from "vitest";
import { reportWhenComplete } from "./reportWhenComplete.ts";

function openPage(content: HTMLElement) {
  const sendMessage = vi.fn();
  vi.stubGlobal("orvApp", { windowManager: { sendMessage } });
  const page = document.body.appendChild(document.createElement("div"));
  page.append(content);
  onTestFinished(() => {
    page.remove();
    vi.unstubAllGlobals();
  });
  return { page, sendMessage };
}

async function recordRedFilm(size: { width: number; height: number }): Promise<Blob> {
  const screen = Object.assign(document.createElement("canvas"), size);
  const painter = screen.getContext("2d") ?? expect.unreachable();
  const recorder = new MediaRecorder(screen.captureStream());
  const film = new Promise<Blob>((resolve) => {
    recorder.addEventListener("dataavailable", ({ data }) => resolve(data), { once: true });
  });
  recorder.start();
  painter.fillStyle = "red";
  painter.fillRect(0, 0, size.width, size.height);
  // A busy computer takes longer until the first picture is in it.
  await new Promise((resolve) => recorder.addEventListener("start", resolve, { once: true }));
  recorder.stop();
  return film;
}

test("a film counts with its full height, and its first picture stands in its place", async () => {
  const film = document.createElement("video");
  film.src = URL.createObjectURL(await recordRedFilm({ width: 100, height: 700 }));
  const { page, sendMessage } = openPage(film);
  await reportWhenComplete(page, false);
  expect(sendMessage.mock.lastCall?.[1]).toBeGreaterThanOrEqual(700);
  const picture = page.querySelector("canvas") ?? expect.unreachable();
  expect(picture.offsetHeight).toBe(700);
  const [red = 0, green = 0] = picture.getContext("2d")?.getImageData(50, 350, 1, 1).data ?? [];
  expect(red - green).toBeGreaterThan(200);
});

test.each(["body", "main"])(
  "long lines and wide tables in the %s of a legacy note are fitted, since nobody can scroll a picture",
  async (name) => {
    const frame = document.createElement("iframe");
    const { page, sendMessage } = openPage(frame);
    const { body } = frame.contentDocument ?? expect.unreachable();
    // A note that is shown rendered has that in its body's place.
    const shown = name === "body" ? body : Object.assign(document.createElement(name), { className: "orv-stand-in" });
    if (shown !== body) body.replaceWith(shown, body);
    const cells = "<td>a long word</td>".repeat(30);
    shown.innerHTML = `<pre>${"word ".repeat(200)}${"x".repeat(500)}</pre>
    <div><table style="width: 2000px"><td>a</td></table><table>${cells}</table><p>text</p></div>
    <p style="white-space: nowrap">${"word ".repeat(200)}</p><div style="width: 900px">word</div>
    <div style="overflow: auto; height: 9px"><table>${cells}</table></div>`;
    // As the page does when it has broken its lines, which takes a while on a busy computer.
    const getPageHeight = () => body.parentElement?.offsetHeight ?? 0;
    setTimeout(() => (frame.style.height = `${getPageHeight()}px`), 700);
    await reportWhenComplete(page, false);
    expect(frame.clientHeight).toBe(getPageHeight());
    expect(sendMessage.mock.lastCall?.[1]).toBeGreaterThanOrEqual(getPageHeight());
    expect(shown.scrollWidth).toBe(shown.clientWidth);
    // What fits keeps its size.
    expect(
      [...shown.querySelectorAll<HTMLElement>(":scope > *, div > *")].map(({ style }) => style.zoom !== ""),
    ).toEqual([false, false, false, true, false, false, false, false, true]);
    const scroller = shown.lastElementChild ?? expect.unreachable();
    expect([scroller.scrollWidth, scroller.scrollHeight]).toEqual([scroller.clientWidth, scroller.clientHeight]);
  },
);

test("a heading stays with what follows it on paper, unless that is a picture as tall as the page", async () => {
  const note = document.createElement("div");
  const { page } = openPage(note);
  note.innerHTML = [900, 1020]
    .map((height) => `<h2 class="editor-heading-2">a</h2><div class="embed-block" style="height: ${height}px"></div>`)
    .join("");
  await reportWhenComplete(page, true);
  expect([...page.querySelectorAll("h2")].map(({ style }) => style.breakAfter)).toEqual(["", "auto"]);
});

test("a heading of a legacy note does so, too, unless a picture follows, or nothing as in a list of headlines", async () => {
  const frame = document.createElement("iframe");
  const { page } = openPage(frame);
  const { body } = frame.contentDocument ?? expect.unreachable();
  const picture = "data:image/gif;base64,R0lGODlhAQABAAAAACw=";
  body.innerHTML = `<h2>a</h2><p>text</p><h2>b</h2><p><img src="${picture}"></p><li><h2>c</h2></li>`;
  // As the page does, or the export would wait for it.
  setTimeout(() => (frame.style.height = `${body.parentElement?.offsetHeight}px`), 300);
  await reportWhenComplete(page, true);
  const headings = page.querySelector("div")?.shadowRoot?.querySelectorAll("h2") ?? [];
  expect(Array.from(headings, (heading) => getComputedStyle(heading).breakAfter)).toEqual(["avoid", "auto", "auto"]);
});

test("a wide table gets small enough to show its last column whole", async () => {
  const note = document.createElement("div");
  const { page } = openPage(note);
  const cells = '<td style="border: 1px solid">Communications</td>'.repeat(20);
  note.innerHTML = `<div class="editor-block"><div style="overflow: auto"><table style="border-collapse: collapse">${cells}</table></div></div>`;
  await reportWhenComplete(page, false);
  const scroller = page.querySelector(".editor-block > div") ?? expect.unreachable();
  expect(scroller.scrollWidth).toBeLessThanOrEqual(scroller.clientWidth + 1);
});
