import { expect, test } from "vitest";
import { isBrowserShortcut } from "./isBrowserShortcut.ts";

test.each([
  { name: "Ctrl+T", key: "t", code: "KeyT", held: true },
  { name: "Ctrl+T on a Cyrillic layout", key: "е", code: "KeyT", held: true },
  { name: "Ctrl+C on a layout that has it in the place of J", key: "c", code: "KeyJ", held: false },
  { name: "Ctrl+T on a Mac, which swaps two letters", key: "t", code: "KeyT", isMac: true, held: false },
  { name: "Cmd+H on a Mac, which hides the program", key: "h", code: "KeyH", isMac: true, metaKey: true, held: false },
  { name: "Ctrl+U", key: "u", code: "KeyU", held: true },
  { name: "Ctrl+U in editable text", key: "u", code: "KeyU", isEditing: true, held: false },
  { name: "Ctrl+Delete, which deletes a word", key: "Delete", code: "Delete", held: false },
  { name: "Ctrl+Shift+Delete", key: "Delete", code: "Delete", shiftKey: true, held: true },
])(
  "$name is held back: $held",
  ({ key, code, isMac = false, metaKey = false, isEditing = false, shiftKey = false, held }) => {
    const press = { key, code, ctrlKey: !metaKey, metaKey, altKey: false, shiftKey };
    expect(isBrowserShortcut(press, isMac, isEditing)).toBe(held);
  },
);
