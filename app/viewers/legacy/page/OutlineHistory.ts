import { FOLDED } from "./outline.ts";
import { PASSING_MARKS } from "./pageDom.ts";

const MAX_STEPS = 500;
const TYPING = /^(insert(Composition)?Text|delete.*(Back|For)ward)$/;
const PASSING: string[] = Object.values(PASSING_MARKS);

type Caret = Parameters<Selection["setBaseAndExtent"]>;

interface Step {
  /** What the browser has told of it, in order. */
  changes: MutationRecord[];
  /** Where the caret was before. */
  caret: Caret | undefined;
}

function readCaret(): Caret | undefined {
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = getSelection() ?? {};
  return anchorNode && focusNode ? [anchorNode, anchorOffset, focusNode, focusOffset] : undefined;
}

function isSame(a: Caret | undefined, b: Caret | undefined): boolean {
  return a !== undefined && b !== undefined && a.every((part, index) => part === b[index]);
}

function revert({
  type,
  target,
  attributeName,
  oldValue,
  addedNodes,
  removedNodes,
  nextSibling,
}: MutationRecord): void {
  if (type === "characterData") (target as Text).data = oldValue ?? "";
  else if (type === "attributes") {
    const [element, name] = [target as Element, attributeName ?? ""];
    const isFolded = element.classList.contains(FOLDED);
    if (oldValue === null) element.removeAttribute(name);
    else element.setAttribute(name, oldValue);
    // Once it was pressed, its attribute no longer tells the browser what to show.
    if (name === "checked" && element instanceof HTMLInputElement) element.checked = oldValue !== null;
    // Folding is no edit.
    if (isFolded !== element.classList.contains(FOLDED)) element.classList.toggle(FOLDED, isFolded);
  } else {
    for (const node of addedNodes) target.removeChild(node);
    for (const node of removedNodes) target.insertBefore(node, nextSibling);
  }
}

/**
 * The undo of an outline. The browser's own knows only what it has edited itself, and neither levels nor ticks nor
 * headings. This one takes back whatever has changed in the page, in the order in which it came.
 */
export class OutlineHistory {
  private readonly done: Step[] = [];
  private readonly undone: Step[] = [];
  private lastInput = "";
  private caretAfter: Caret | undefined;
  private readonly observer = new MutationObserver((changes) => this.add(changes));

  constructor() {
    this.observer.observe(document.body, {
      subtree: true,
      childList: true,
      characterDataOldValue: true,
      attributeOldValue: true,
    });
  }

  /** Call before each edit. What is typed on in one place becomes one step. */
  begin(inputType = "", isComposing = false): void {
    this.flush();
    const caret = readCaret();
    const goesOn = inputType === this.lastInput && TYPING.test(inputType);
    this.lastInput = inputType;
    this.undone.length = 0;
    if (goesOn && (isComposing || isSame(caret, this.caretAfter))) return;
    this.done.push({ changes: [], caret });
    if (this.done.length > MAX_STEPS) this.done.shift();
  }

  /** Call after what the browser has edited. */
  end(): void {
    this.caretAfter = readCaret();
  }

  /** Passes over what somebody else has changed. A step in a row that this has replaced can't go back, nor any before it. */
  letPass(change: () => void): void {
    this.flush();
    change();
    const replaced = this.observer.takeRecords().flatMap(({ removedNodes }) => [...removedNodes]);
    const isLost = ({ changes }: Step) =>
      changes.some(({ target, addedNodes, removedNodes, nextSibling }) =>
        replaced.some((row) =>
          [target, nextSibling, ...addedNodes, ...removedNodes].some((node) => row.contains(node)),
        ),
      );
    for (const steps of [this.done, this.undone]) steps.splice(0, steps.findLastIndex(isLost) + 1);
    // The next letter has no step that it could go on with.
    this.lastInput = "";
  }

  /** @returns False when there is nothing to take back. */
  undo(): boolean {
    return this.move(this.done, this.undone);
  }

  redo(): boolean {
    return this.move(this.undone, this.done);
  }

  private move(from: Step[], to: Step[]): boolean {
    this.flush();
    let step = from.pop();
    // Not every command has found something to change.
    while (step?.changes.length === 0) step = from.pop();
    if (!step) return false;
    const caret = readCaret();
    for (const change of step.changes.toReversed()) revert(change);
    to.push({ changes: this.observer.takeRecords(), caret });
    if (step.caret) getSelection()?.setBaseAndExtent(...step.caret);
    this.lastInput = "";
    return true;
  }

  private flush(): void {
    this.add(this.observer.takeRecords());
  }

  /** What follows an edit without being one goes back with it. */
  private add(changes: MutationRecord[]): void {
    const isPassing = ({ type, target, attributeName }: MutationRecord) =>
      type === "attributes" && (target === document.body || PASSING.includes(attributeName ?? ""));
    this.done.at(-1)?.changes.push(...changes.filter((change) => !isPassing(change)));
  }
}
