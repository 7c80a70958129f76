import type { Disposer } from "../../../../../base/index.ts";
import { getEditor } from "../../../editor/registry.ts";
import { EDITOR_CLASS } from "../../../interface/EDITOR_CLASS.ts";
import { t } from "../../../locale/i18n.ts";
import { setTooltip } from "../../../ui/tooltipAttributes.ts";
import { createElement, createIconButton, exitFullscreen, requestFullscreen } from "../../../utils/dom.ts";
import { Icons } from "../../../utils/icons.ts";
import { cancelEvent } from "../../keyboard/cancelEvent.ts";
import { getRun } from "./mindmapTree.ts";

const HIGHLIGHT_CLASS = "to-mindmap-highlight";
const HIGHLIGHT_LINGER_MS = 300;

/** By the first item of a run. */
const pendingHighlightRemovals = new WeakMap<HTMLElement, Disposer>();

/** While the pointer is on it, the items that the map would take are tinted. */
export function createViewMindmapButton(item: HTMLElement): HTMLElement {
  const editor = getEditor(item);
  const button = createIconButton(Icons.mindmapIcon, ["link-text", "view-as-mindmap"]);
  button.ariaLabel = t("list.viewAsMindMap");
  setTooltip(button, button.ariaLabel);
  button.addEventListener("mouseenter", () => {
    const run = getRun(item);
    pendingHighlightRemovals.get(run[0])?.();
    for (const block of run) block.classList.add(HIGHLIGHT_CLASS);
    // Not the button's "mouseleave": the button may be taken away under the pointer.
    const watchPointer = (event: MouseEvent) => {
      if (event.target instanceof Node && button.contains(event.target)) return;
      document.removeEventListener("mouseover", watchPointer, true);
      const clear = () => run.forEach((block) => block.classList.remove(HIGHLIGHT_CLASS));
      pendingHighlightRemovals.set(run[0], editor.later(clear, HIGHLIGHT_LINGER_MS));
    };
    document.addEventListener("mouseover", watchPointer, true);
  });
  return button;
}

function showButton(button: HTMLElement, name: string, icon: string, text: string): void {
  button.replaceChildren();
  createElement("span", [`editor-mindmap-${name}-icon`], button).innerHTML = icon;
  button.ariaLabel = text;
  setTooltip(button, text);
}

function addButton(bar: HTMLElement, name: string, icon: string, text: string, onClick: () => void): HTMLElement {
  const button = createElement("button", [EDITOR_CLASS.TEXT_BUTTON, `editor-mindmap-${name}-button`], bar);
  showButton(button, name, icon, text);
  button.addEventListener("mousedown", cancelEvent);
  button.addEventListener("click", (event) => {
    cancelEvent(event);
    onClick();
  });
  return button;
}

function isPhone(): boolean {
  return navigator.userAgent.includes("Mobile") && !navigator.userAgent.includes("iPad");
}

/** Puts the buttons of a shown map into an item's tools area, and answers how to take them away again. */
export function addMindmapToolbar(tools: HTMLElement, actions: { fit: () => void; close: () => void }): Disposer {
  const bar = createElement("div", ["mindmap-toolbar"], tools);
  const isFullscreen = () => document.fullscreenElement === tools;
  const toggle = () => void (isFullscreen() ? exitFullscreen() : requestFullscreen(tools)).catch(console.error);

  addButton(bar, "fit", Icons.fitIcon, t("mindmap.autoFit"), actions.fit);
  const button = addButton(bar, "fullscreen", Icons.fullscreenIcon, t("mindmap.fullScreen"), toggle);
  if (isPhone()) button.remove();
  // The stylesheet hides it from readers, which also holds after the read-only switch.
  addButton(bar, "close", Icons.closeMindmapIcon, t("mindmap.close"), actions.close);

  tools.onfullscreenchange = () => {
    const on = tools.classList.toggle("editor-fullscreen", isFullscreen());
    if (on) showButton(button, "fullscreen", Icons.exitFullscreenIcon, t("mindmap.exitFullscreen"));
    else showButton(button, "fullscreen", Icons.fullscreenIcon, t("mindmap.fullScreen"));
    actions.fit();
  };
  return () => {
    if (isFullscreen()) toggle();
    tools.onfullscreenchange = null;
    tools.classList.remove("editor-fullscreen");
    bar.remove();
  };
}
