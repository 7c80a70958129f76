import { expect, onTestFinished, test } from "vitest";
import { sendToBrowser } from "../../testing/input.ts";
import { openEditor } from "../../testing/openEditor.ts";
import { TextCommands } from "../interface/commands.ts";
import { createStyle } from "../utils/dom.ts";

const placeholderOf = (block: HTMLElement) => getComputedStyle(block, "::after").content;

test("placeholders show on an empty note only", async () => {
  const e = await openEditor(["# ", "‸"], {
    titleInEditor: true,
    titlePlaceholder: "Name",
    contentPlaceholder: "Write",
  });
  expect([0, 1].map((index) => placeholderOf(e.block(index)))).toEqual(['"Name"', '"Write"']);
  await e.press("Enter");
  expect([1, 2].map((index) => placeholderOf(e.block(index)))).toEqual(["none", "none"]);
});

test("selected text has the theme's colour, and a ticked item can be read in the dark", async () => {
  const e = await openEditor(["[x] done"], { themeMode: "dark" });
  const run = e.block(0).querySelector("span") ?? expect.unreachable("no text run");
  expect(getComputedStyle(run, "::selection").backgroundColor).toBe("rgba(68, 138, 255, 0.4)");
  expect(getComputedStyle(run).color).toBe("rgb(160, 160, 160)");
});

/** From 1 to 21, as people see it. The layers lie on each other, the text is the last. */
function contrastOf(...layers: string[]): number {
  const context = new OffscreenCanvas(1, 1).getContext("2d") ?? expect.unreachable("no canvas");
  const brightnesses = layers.map((color) => {
    context.fillStyle = color;
    context.fillRect(0, 0, 1, 1);
    const [red = 0, green = 0, blue = 0] = [...context.getImageData(0, 0, 1, 1).data].map((v) => (v / 255) ** 2.2);
    return 0.05 + 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  });
  const [ground = 1, text = 1] = brightnesses.slice(-2);
  return Math.max(ground, text) / Math.min(ground, text);
}

test("text in and on each colour of the palette can be read in the dark", async () => {
  const colors = TextCommands.filter((command) => /^style-(bg-)?color/.test(command));
  const blocks = colors.map((color, index) => ({
    id: `_line${index}`,
    type: "text",
    text: [{ insert: "words", attributes: { [color]: true } }],
  }));
  const e = await openEditor(blocks, { themeMode: "dark" });
  const ground = getComputedStyle(e.editor.rootElement).backgroundColor;
  const faint = colors.filter((color, index) => {
    const run = e.block(index).querySelector(`.${color}`) ?? expect.unreachable(color);
    const { color: text, backgroundColor } = getComputedStyle(run);
    return contrastOf(ground, backgroundColor, text) < 3.5;
  });
  expect(faint).toEqual([]);
});

test.each([
  { themeMode: "light", system: "dark", ground: "rgb(1, 2, 3)" },
  { themeMode: "dark", system: "light", ground: "rgb(51, 51, 51)" },
  { themeMode: "auto", system: "dark", ground: "rgb(51, 51, 51)" },
  { themeMode: "auto", system: "light", ground: "rgb(1, 2, 3)" },
] as const)(
  "a host's colour gives way to dark mode only: $themeMode on a $system system",
  async ({ themeMode, system, ground }) => {
    const emulate = (value: string) =>
      sendToBrowser("Emulation.setEmulatedMedia", { features: [{ name: "prefers-color-scheme", value }] });
    await emulate(system);
    onTestFinished(async () => {
      await emulate("");
    });
    // Before the editor's sheets: it has to win by specificity.
    document.head.prepend(createStyle(":root, div.editor-main { --editor-bg-color: rgb(1, 2, 3) }", "editor-config"));
    const { editor } = await openEditor(["a"], { themeMode });
    await expect.poll(() => getComputedStyle(editor.rootElement).backgroundColor).toBe(ground);
  },
);
