import { useEffect, useEffectEvent, useRef } from "react";
import { delay } from "../../../base/index.ts";
import type { Route } from "../../store/route.ts";
import { getAppStore } from "../../store/useAppStore.ts";
import { isFocusLost } from "../../viewkit/isFocusLost.ts";
import { isTextFocused } from "../../viewkit/isTextFocused.ts";
import { focusToPane, type Pane } from "./focusToPane.ts";

/** The palette leads to a note, and puts the focus back itself when none was chosen. */
const notePane = ".orvella-right-pane, .orvella-note-window, .orvella-command-palette";
const panes = [".orvella-left-pane", ".orvella-middle-pane", notePane];

const TEXT = "input, textarea, [contenteditable=true]";
const RIGHT_BUTTON = 2;
const RETRY_MS = 50;
const MAX_TRIES = 60;

/** Somebody who has just come gets the list, where the focus shows nothing before an arrow key. */
function takeFocus(lastPane: Pane | undefined): void {
  const cover = [...document.querySelectorAll(".MuiModal-root")].at(-1);
  if (cover) return cover.querySelector<HTMLElement>("[role=dialog]")?.focus();
  if (!lastPane) return focusToPane(2);
  const hasNote = lastPane === 3 && getAppStore().tabs.activeNote;
  const order: Pane[] = hasNote ? [3] : [lastPane, 2, 1, 3];
  for (const pane of order) if (isFocusLost()) focusToPane(pane);
}

/**
 * Lets people go on where they were. Menus and dialogs give the focus back to what had it before. When a key makes that
 * disappear, or a dialog closes without it, the open dialog, or else the pane that had it last, takes the focus, so that
 * the next key is heard.
 * The mouse may take the focus from everything: who presses beside all controls means it.
 */
export function useKeptFocus(route: Route): void {
  const lastPane = useRef<Pane>(undefined);
  const isWorkedByKeys = useRef(false);
  const isLost = useRef(false);
  const isTabMoving = useRef(false);
  const leftFrame = useRef<HTMLIFrameElement>(undefined);

  const focusAgain = useEffectEvent(async () => {
    // Lists, trees and notes can't take the focus before they have loaded. After a while the next key asks again.
    for (let tries = 0; tries < MAX_TRIES && isWorkedByKeys.current && isFocusLost(); tries++) {
      takeFocus(lastPane.current);
      await delay(RETRY_MS);
    }
    isLost.current = isWorkedByKeys.current && isFocusLost();
  });

  useEffect(() => {
    // There the keyboard comes and goes with the focus.
    if (window.orvApp.isMobile) return undefined;
    const listeners = new AbortController();
    // At the window, since a panel keeps the key that closes it to itself.
    const listen = <Type extends "keydown" | "pointerdown" | "mousedown" | "focusin" | "focusout" | "blur">(
      type: Type,
      listener: (event: WindowEventMap[Type]) => void,
    ) => window.addEventListener(type, listener, { capture: true, signal: listeners.signal });
    const rememberPane = (element: EventTarget | null) => {
      const index = panes.findIndex((pane) => element instanceof Element && element.closest(pane));
      if (index >= 0) lastPane.current = (index + 1) as Pane;
    };

    listen("keydown", ({ key }) => {
      isWorkedByKeys.current = true;
      isTabMoving.current = key === "Tab";
      if (isLost.current && !isTabMoving.current) setTimeout(focusAgain);
    });
    listen("pointerdown", () => (isWorkedByKeys.current = isLost.current = false));
    // Who presses a button or opens a menu while writing goes on there afterwards.
    listen("mousedown", (event) => {
      const { target, button } = event;
      if (!(target instanceof Element) || target.closest(TEXT) || !isTextFocused()) return;
      if (button === RIGHT_BUTTON || target.closest("button")) event.preventDefault();
    });
    listen("focusin", (event) => {
      rememberPane(event.target);
      // A dialog gives the focus back to where it came from, but of a frame the browser doesn't say so.
      const { current: frame } = leftFrame;
      if (frame && !event.relatedTarget) Object.defineProperty(event, "relatedTarget", { value: frame });
      // A menu may lead on to a dialog, which closes last.
      const isOnTop = event.target instanceof Element && event.target.closest(".MuiModal-root");
      if (!isOnTop) leftFrame.current = undefined;
    });
    const rememberFrame = () => {
      const { activeElement } = document;
      rememberPane(activeElement);
      if (activeElement instanceof HTMLIFrameElement) leftFrame.current = activeElement;
    };
    // All that is heard of a focus that goes into a note's frame.
    listen("blur", () => {
      rememberFrame();
      setTimeout(rememberFrame); // Firefox names the frame a moment later
    });
    listen("focusout", ({ target, relatedTarget }) => {
      if (relatedTarget) return;
      // The panel or menu that had opened the dialog may be gone by now, however it was closed.
      if (target instanceof Element && target.closest(".MuiModal-root")) isWorkedByKeys.current = true;
      // Past the page's last control Tab goes on to the browser's own, or to the first.
      if (isTabMoving.current) isLost.current = true;
      // Whoever takes something away may move the focus next.
      else setTimeout(focusAgain);
    });
    return () => listeners.abort();
  }, []);

  useEffect(() => {
    lastPane.current = undefined;
    void focusAgain();
  }, [route]);
}
