import { createPasteEvent } from "../../../base/index.ts";

/** What was typed and pasted, in this order. */
export type Typing = readonly (string | DataTransfer)[];

const KEYS: Record<string, string> = { "\n": "Enter", "\t": "Tab" };

/** As the keyboard does it, so that whatever listens to keys there has its say. The caret has to be in the element. */
export function typeInto(element: HTMLElement, typing: Typing): void {
  const init = { bubbles: true, cancelable: true };
  const type = (data: string) => {
    const inputType = data === "\n" ? "insertParagraph" : "insertText";
    const isLeft =
      element.dispatchEvent(new KeyboardEvent("keydown", { ...init, key: KEYS[data] ?? data })) &&
      element.dispatchEvent(new InputEvent("beforeinput", { ...init, inputType, data }));
    // oxlint-disable-next-line typescript/no-deprecated -- nothing else edits as a key does
    if (isLeft) document.execCommand(inputType, false, data);
  };
  for (const part of typing) {
    if (typeof part === "string") for (const character of part) type(character);
    else element.dispatchEvent(createPasteEvent(part));
  }
}
