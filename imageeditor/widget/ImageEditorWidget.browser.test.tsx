import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../page/page.css";
import { type ImageEditor, ImageEditorWidget } from "./ImageEditorWidget.tsx";
import { decodePicture } from "./Painter.ts";
import type { EventProps, WidgetOptions } from "./widgetOptions.ts";

const svg = (width: number, height: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`;

const [BLUE, GREEN, RED, CLEAR] = ["0,0,255,255", "0,255,0,255", "255,64,64,255", "0,0,0,0"];

/** As long as `expect.poll` waits; `vi.waitUntil` gives up after a second. */
const PATIENCE_MS = 30_000;

const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

/** A picture of 1200 by 800, blue on the left and green on the right, in an area that shows it at half its size. */
async function open(ui?: Partial<WidgetOptions["includeUI"]>) {
  const host = document.body.appendChild(document.createElement("div"));
  host.style.cssText = "width: 904px; height: 456px";
  const root = createRoot(host);
  onTestFinished(() => {
    root.unmount();
    host.remove();
  });
  const halves = '<path d="M0 0h1200v800H0z" fill="#0f0"/><path d="M0 0h600v800H0z" fill="#00f"/>';
  const onCreate = vi.fn<(editor: ImageEditor) => void>();
  const loadImage = { path: `data:image/svg+xml,${encodeURIComponent(svg(1200, 800, halves))}`, name: "halves" };
  const render = (handlers?: EventProps) =>
    root.render(
      <ImageEditorWidget
        includeUI={{ loadImage, ...ui }}
        selectionStyle={{ cornerSize: 20, rotatingPointOffset: 70 }}
        onCreate={onCreate}
        {...handlers}
      />,
    );
  render();
  await expect.element(page.getByLabelText("Zoom Level")).toHaveTextContent("50%");
  const editor = await vi.waitUntil(() => onCreate.mock.lastCall?.[0], PATIENCE_MS);
  const stage = page.getByRole("img", { name: "Picture" });
  const at = ([x = 0, y = 0]: number[]) => ({ x: x / 2, y: y / 2 });
  return {
    editor,
    host,
    render,
    click: (point: number[]) => stage.click({ position: at(point) }),
    drag: (from: number[], to: number[]) =>
      userEvent.dragAndDrop(stage, stage, { sourcePosition: at(from), targetPosition: at(to) }),
    async save() {
      const canvas = await decodePicture(editor.toDataURL());
      const colorAt = (x: number, y: number) => canvas.getContext("2d")?.getImageData(x, y, 1, 1).data.join();
      return { size: [canvas.width, canvas.height], colorAt };
    },
  };
}

test("marks made with the pointer are saved at the picture's full size, through a crop and a flip", async () => {
  const { editor, click, drag, save } = await open();
  await press("Draw");
  await drag([100, 100], [500, 100]);
  await press("Icon");
  await press("Polygon");
  await drag([700, 200], [900, 400]);
  await drag([800, 300], [1000, 500]);
  await click([100, 600]);
  await click([100, 600]);
  await userEvent.keyboard("{Delete}");
  await press("Text");
  await click([100, 300]);
  await userEvent.keyboard("██x{Backspace}{Escape}");
  await press("Zoom Out");
  let saved = await save();
  expect(saved.size).toEqual([1200, 800]);
  const colors = [saved.colorAt(300, 100), saved.colorAt(800, 300), saved.colorAt(1000, 500), saved.colorAt(100, 600)];
  expect(colors).toEqual([RED, GREEN, RED, BLUE]);
  expect(saved.colorAt(115, 300)).toBe(RED);

  await press("Crop");
  await drag([400, 400], [1100, 600]);
  await press("Apply");
  await press("Flip");
  await press("Flip X");
  saved = await save();
  expect(saved.size).toEqual([700, 200]);
  expect([saved.colorAt(100, 100), saved.colorAt(499, 0), saved.colorAt(500, 0)]).toEqual([RED, GREEN, BLUE]);

  await press("History");
  await press("Load");
  expect(editor.isEmptyUndoStack()).toBe(true);
});

test("a line is drawn under the pointer also when the window has come to a screen of another scale", async () => {
  const { host, drag } = await open();
  const context = host.querySelector("canvas")?.getContext("2d") ?? expect.unreachable("no canvas");
  const colorAt = (x: number, y: number) => {
    const scale = context.canvas.width / context.canvas.clientWidth / 2;
    return context.getImageData(x * scale, y * scale, 1, 1).data.join();
  };
  await press("Draw");
  onTestFinished(() => void vi.unstubAllGlobals());
  for (const [index, scale] of [2, 1].entries()) {
    vi.stubGlobal("devicePixelRatio", scale);
    const y = 100 + 200 * index;
    await drag([100, y], [500, y]);
    await expect.poll(() => colorAt(300, y)).toBe(RED);
  }
});

test("a mask that is still being placed cuts the saved picture and is not painted over it", async () => {
  const { host, save } = await open();
  await press("Mask");
  const mask = new File([svg(1200, 800, '<path d="M0 0h1200v400H0z"/>')], "top.svg", { type: "image/svg+xml" });
  await userEvent.upload(await vi.waitUntil(() => host.querySelector("[type=file]"), PATIENCE_MS), mask);
  await expect.element(page.getByRole("button", { name: "Apply" })).toBeEnabled();
  const { colorAt } = await save();
  expect([colorAt(100, 100), colorAt(100, 600)]).toEqual([BLUE, CLEAR]);
});

test("a mask, a filter's slider and a resize each are one step", async () => {
  const { editor, host, save } = await open();
  await press("Mask");
  const mask = new File([svg(1200, 800, '<path d="M0 0h1200v400H0z"/>')], "top.svg", { type: "image/svg+xml" });
  await userEvent.upload(await vi.waitUntil(() => host.querySelector("[type=file]"), PATIENCE_MS), mask);
  await press("Apply");
  await press("Filter");
  await page.getByRole("checkbox", { name: "Brightness" }).click();
  await page.getByRole("slider", { name: "Brightness" }).fill("100");
  await press("Resize");
  await page.getByLabelText("Width").fill("300");
  await press("Apply");
  const { size, colorAt } = await save();
  expect([size, colorAt(50, 50), colorAt(50, 150)]).toEqual([[300, 200], "100,100,255,255", CLEAR]);

  await userEvent.keyboard("{Control>}zzzz{/Control}");
  expect(editor.isEmptyUndoStack()).toBe(false);
  await press("Undo");
  expect(editor.isEmptyUndoStack()).toBe(true);
});

test("the host chooses the menus, and only its latest handler hears an event", async () => {
  const { host, render } = await open({ menu: ["rotate", "flip"], initMenu: "flip" });
  expect([...host.querySelectorAll(".menu-bar button")].map(({ ariaLabel }) => ariaLabel)).toEqual(["Rotate", "Flip"]);
  const heard: string[] = [];
  for (const name of ["first", "second"]) {
    flushSync(() => render({ onUndoStackChanged: (length) => heard.push(`${name} ${length}`) }));
    await press("Flip X");
  }
  expect(heard).toEqual(["first 1", "second 2"]);
});
