import { createPortal, flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";

const TYPING_EVENTS = new Set(["keydown", "keypress", "textInput", "input", "keyup", "selectionchange"]);

type Listening = [target: EventTarget, ...Parameters<EventTarget["addEventListener"]>];

/** Notes the listeners for typing that `work` adds to these targets. */
function recordListeners(targets: EventTarget[], work: () => void): Listening[] {
  const recorded: Listening[] = [];
  for (const target of targets) {
    target.addEventListener = (...args) => {
      if (TYPING_EVENTS.has(args[0])) recorded.push([target, ...args]);
      EventTarget.prototype.addEventListener.apply(target, args);
    };
  }
  work();
  for (const target of targets) Reflect.deleteProperty(target, "addEventListener");
  return recorded;
}

function isTypedIntoEditor({ key, ctrlKey, metaKey, target }: KeyboardEvent): boolean {
  const isInEditor = target instanceof HTMLElement && target.isContentEditable && target.matches(".root-container");
  return isInEditor && !ctrlKey && !metaKey && (key.length === 1 || key === "Backspace");
}

/**
 * A React root that does not listen while somebody types text into a block editor. React hears each of a key's events
 * twice at the root and twice at the body: 21 calls, a tenth of what a key costs, to find no component that wants it.
 * It has no switch for that, so its listeners are taken off, and put back for any other key or when the focus moves.
 */
export function createQuietRoot(element: HTMLElement): Root {
  let root!: Root;
  const listeners = recordListeners([element, document.body, document], () => {
    root = createRoot(element);
    // React starts to listen at the body with the first portal.
    flushSync(() => root.render(createPortal(null, document.body)));
  });

  let isQuiet = false;
  const setQuiet = (quiet: boolean) => {
    if (quiet === isQuiet) return;
    isQuiet = quiet;
    for (const [target, ...args] of listeners) target[quiet ? "removeEventListener" : "addEventListener"](...args);
  };
  // The window hears an event first, so the change holds for this very one.
  window.addEventListener("keydown", (event) => setQuiet(isTypedIntoEditor(event)), { capture: true });
  window.addEventListener("focusin", () => setQuiet(false), { capture: true });
  return root;
}
