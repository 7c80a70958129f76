import { expect, test, vi } from "vitest";
import { renderPage } from "../../testing/renderPage.tsx";
import { useHotkey } from "./useHotkey.ts";

function Bound({ keys, onKey }: { keys: string; onKey: () => void }) {
  useHotkey(keys, onKey);
  return null;
}

test("a key rests while a modal dialog is open", () => {
  const onKey = vi.fn();
  renderPage(
    <>
      <Bound keys="ctrl+w" onKey={onKey} />
      <div role="dialog" aria-modal="true" aria-label="Settings" />
    </>,
  );
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "w", code: "KeyW", ctrlKey: true, bubbles: true }));
  expect(onKey).not.toHaveBeenCalled();
});

test.each([
  { keys: "ctrl+w", press: { key: "w", code: "KeyZ" }, fires: true },
  // Undo on a French keyboard.
  { keys: "ctrl+w", press: { key: "z", code: "KeyW" }, fires: false },
  { keys: "ctrl+w", press: { key: "ц", code: "KeyW" }, fires: true },
  { keys: "ctrl+f", press: { key: "F", code: "KeyF", shiftKey: true }, fires: false },
  { keys: "ctrl+shift+1", press: { key: "!", code: "Digit1", shiftKey: true }, fires: true },
  { keys: "ctrl+alt+2", press: { key: "@", code: "Digit2", altKey: true, modifierAltGraph: true }, fires: false },
])("$keys with $press.key at $press.code: $fires", ({ keys, press, fires }) => {
  const onKey = vi.fn();
  renderPage(<Bound keys={keys} onKey={onKey} />);
  document.body.dispatchEvent(new KeyboardEvent("keydown", { ...press, ctrlKey: true, bubbles: true }));
  expect(onKey).toHaveBeenCalledTimes(fires ? 1 : 0);
});
