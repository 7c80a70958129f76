// The drop-down of the toolbar's colour button. What is picked here is remembered for each user, apart from the colours
// applied last by any command (text-commands/lastColors.ts).
import { range } from "es-toolkit";
import type { Editor } from "../editor/Editor.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { t } from "../locale/i18n.ts";
import { createButton, createElement } from "../utils/dom.ts";
import { Icons } from "../utils/icons.ts";
import * as storage from "../utils/storage.ts";
import { notify } from "./blockHooks.ts";

/** Names of styles, such as "style-color-3". */
interface PaletteColors {
  color?: string;
  bgColor?: string;
}

const NAMES = {
  color: range(7).map((index) => `style-color-${index}`),
  bgColor: range(14).map((index) => `style-bg-color-${index}`),
};
const FIRST_COLORS: PaletteColors = { bgColor: "style-bg-color-2" };

function getStorageKey(editor: Editor): string {
  return `${editor.auth.userId}_font_color`;
}

function readStored(editor: Editor): PaletteColors | null {
  const stored = storage.get(getStorageKey(editor)) as PaletteColors | null;
  const known = (field: keyof PaletteColors) => NAMES[field].find((name) => name === stored?.[field]);
  return stored && { color: known("color"), bgColor: known("bgColor") };
}

export function getRememberedColors(editor: Editor): PaletteColors {
  return readStored(editor) ?? FIRST_COLORS;
}

function unmark(parent: HTMLElement): void {
  for (const swatch of parent.querySelectorAll(`.${EDITOR_CLASS.ACTIVE}`)) swatch.classList.remove(EDITOR_CLASS.ACTIVE);
}

interface PaletteActions {
  /** Answers whether the colour is on afterwards. */
  pick: (field: keyof PaletteColors, name: string) => boolean;
  clear: () => void;
}

export function createPaletteElement(current: PaletteColors, { pick, clear }: PaletteActions): HTMLElement {
  const palette = createElement("div", ["editor-color-palette"]);
  const addGroup = (field: keyof PaletteColors, titleId: string, className: string) => {
    createElement("div", ["editor-color-palette-title"], palette, t(titleId));
    const group = createElement("div", [className], palette);
    for (const name of NAMES[field]) {
      const swatch = createElement("div", ["editor-color-palette-item", name], group);
      swatch.dataset.color = name;
      swatch.innerHTML = field === "color" ? Icons.fontColorIcon : Icons.checkIcon;
      swatch.classList.toggle(EDITOR_CLASS.ACTIVE, name === current[field]);
      swatch.addEventListener("click", () => {
        unmark(group);
        swatch.classList.toggle(EDITOR_CLASS.ACTIVE, pick(field, name));
      });
    }
  };
  addGroup("color", "command.fontColor", "editor-color-palette-colors");
  addGroup("bgColor", "command.fontBackgroundColor", "editor-color-palette-bg-colors");

  const tools = createElement("div", ["editor-color-palette-tools"], palette);
  createButton(t("command.clearColor"), ["editor-color-palette-clear"], tools).addEventListener("click", () => {
    unmark(palette);
    clear();
  });
  return palette;
}

/** Takes text colour and background off the selected text. */
export function removeTextColors(editor: Editor): void {
  // Taking one colour off takes off all of its group.
  for (const name of ["style-color-1", "style-bg-color-1"]) editor.executeTextCommand(name, { [name]: null });
}

/** The palette for selected text. */
export function createColorPalette(editor: Editor, current: PaletteColors): HTMLElement {
  return createPaletteElement(current, {
    pick(field, name) {
      storage.set(getStorageKey(editor), { ...readStored(editor), [field]: name });
      editor.executeTextCommand(name);
      // A second click has taken the colour off again.
      return editor.getDetailCommandStatus(editor.getSelectionDetail())[name] === true;
    },
    clear() {
      removeTextColors(editor);
      // In a table the text would go on showing the colour of its cell.
      const { startComplexBlock } = editor.getSelectionDetail();
      if (startComplexBlock) notify(startComplexBlock, "clearCellFontColor");
    },
  });
}
