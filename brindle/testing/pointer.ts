// A real pointer: hit testing, focus and selection behave as they do for a user.
import { expect } from "vitest";
import { createRange } from "../src/blocks/blockText.ts";
import { sendToBrowser } from "./input.ts";

export interface Point {
  x: number;
  y: number;
}

type Place = Point | Element;

function toPoint(place: Place): Point {
  if (!(place instanceof Element)) return place;
  const { x, y, width, height } = place.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
}

export async function sendPointerEvent(type: string, place: Place, fields: object = {}): Promise<void> {
  const { x, y } = toPoint(place);
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, window.innerWidth, 0);
  const scale = frame.width / window.innerWidth;
  await sendToBrowser("Input.dispatchMouseEvent", { type, x: frame.x + x * scale, y: frame.y + y * scale, ...fields });
}

/** An element stands for its middle. */
export function movePointer(place: Place): Promise<void> {
  return sendPointerEvent("mouseMoved", place);
}

/** A click without the way there, on which a menu that follows the pointer would close by itself. */
export async function tapOn(point: Point, button: "left" | "right" = "left", times = 1): Promise<void> {
  for (let clickCount = 1; clickCount <= times; clickCount++) {
    await sendPointerEvent("mousePressed", point, { button, clickCount });
    await sendPointerEvent("mouseReleased", point, { button, clickCount });
  }
}

export async function clickOn(place: Place, button: "left" | "right" = "left", times = 1): Promise<void> {
  const point = toPoint(place);
  await movePointer(point);
  await tapOn(point, button, times);
}

export async function dragPointer(from: Place, ...path: Place[]): Promise<void> {
  await movePointer(from);
  await sendPointerEvent("mousePressed", from, { button: "left", clickCount: 1 });
  for (const place of path) await sendPointerEvent("mouseMoved", place, { button: "left", buttons: 1 });
  await sendPointerEvent("mouseReleased", path.at(-1) ?? from, { button: "left", clickCount: 1 });
}

/** Where an offset of a text block is in the window. */
export function pointAt(block: HTMLElement, offset: number): Point {
  const { x, y, height } = createRange(block, offset).getBoundingClientRect();
  return { x, y: y + height / 2 };
}

function isAtRest(element: Element): boolean {
  const box = element.closest(".tippy-box[data-animation]");
  return !box || (box.getAttribute("data-state") === "visible" && box.getAnimations().length === 0);
}

/** Waits until an element shows, optionally with this text, in a popup that has stopped moving. */
export async function findShown(selector: string, text?: string): Promise<HTMLElement> {
  const find = () =>
    [...document.querySelectorAll<HTMLElement>(selector)].find(
      (element) => (text === undefined || element.textContent === text) && isAtRest(element),
    );
  await expect.poll(find, { message: `${selector} ${text ?? ""}`, interval: 20 }).toBeDefined();
  return find() ?? findShown(selector, text);
}

/** Waits until no popup, mask or dialog is left on the page. */
export async function expectNoPopup(): Promise<void> {
  const find = () => document.querySelector("[data-tippy-root], #editor-popover-mask, #editor-dialog-background");
  await expect.poll(() => find()?.outerHTML.slice(0, 400), { interval: 20 }).toBeUndefined();
}
