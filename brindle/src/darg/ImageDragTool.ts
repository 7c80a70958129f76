// Lets an element follow the pointer while its caller drags something with the mouse. One drag runs at a time.
import { throttle } from "es-toolkit";
import { assert } from "../../../commons/index.ts";
import { setCursor } from "../editor/viewModes.ts";
import { createElement, fixContainerForFullscreen, getScrollContainer } from "../utils/dom.ts";

const THUMBNAIL_PX = 64;
const SCROLL_STEP_PX = 10;
const SCROLL_STEP_MS = 15;

type MoveCallback = (event: MouseEvent) => void;

let zoom = 1;
let endRunningDrag: (() => void) | null = null;

/** Answers the element that takes the thumbnail, and notes its zoom. */
function updateBody(): Element {
  const body = fixContainerForFullscreen(document.body);
  zoom = Number(getComputedStyle(body).zoom) || 1;
  return body;
}

function getComputedNumber(value: number): number {
  return value / zoom;
}

function createElementDragTool(
  start: MouseEvent,
  element: HTMLElement,
  rootContainer: HTMLElement,
  onDragging: MoveCallback,
  onEnd: () => void,
): void {
  endRunningDrag?.();
  const body = updateBody();
  const scroller = getScrollContainer(rootContainer);
  const isPage = scroller === document.documentElement;
  let pointerY = start.clientY;
  const follow = ({ clientX, clientY }: MouseEvent) => {
    pointerY = clientY;
    element.style.left = `${getComputedNumber(clientX)}px`;
    element.style.top = `${getComputedNumber(clientY)}px`;
  };
  // Each step fires a scroll event, which takes the next one.
  const scrollAtEdge = throttle(() => {
    const reachPx = element.getBoundingClientRect().height / 2;
    const { top, bottom } = isPage ? { top: 0, bottom: innerHeight } : scroller.getBoundingClientRect();
    if (pointerY - reachPx <= Math.max(top, 0)) scroller.scrollTop -= SCROLL_STEP_PX;
    else if (pointerY + reachPx >= Math.min(bottom, innerHeight)) scroller.scrollTop += SCROLL_STEP_PX;
  }, SCROLL_STEP_MS);
  const move = (event: MouseEvent) => {
    follow(event);
    scrollAtEdge();
    onDragging(event);
  };
  const listening = new AbortController();
  const end = () => {
    endRunningDrag = null;
    listening.abort();
    scrollAtEdge.cancel();
    setCursor(null);
    element.remove();
    onEnd();
  };

  endRunningDrag = end;
  setCursor("grabbing");
  follow(start);
  body.append(element);
  const options = { signal: listening.signal };
  document.addEventListener("mousemove", move, options);
  document.addEventListener("mouseup", end, options);
  document.documentElement.addEventListener("mouseleave", end, options);
  (isPage ? document : scroller).addEventListener("scroll", scrollAtEdge, options);
}

/** Answers the thumbnail that it makes of the picture. */
function createImageDragTool(
  start: MouseEvent,
  rootContainer: HTMLElement,
  image: HTMLImageElement,
  onDragging: MoveCallback,
  onEnd: () => void,
): HTMLElement {
  const src = image.getAttribute("src");
  assert(src, "the picture has no source");
  const thumbnail = createElement("div", ["image-drag-container"]);
  const copy = Object.assign(createElement("img", null, thumbnail), { src, alt: "" });
  copy.style.maxWidth = copy.style.maxHeight = `${THUMBNAIL_PX}px`;
  for (const { name, value } of image.attributes) {
    if (name.startsWith("comment-")) copy.setAttribute(name, value);
  }
  createElementDragTool(start, thumbnail, rootContainer, onDragging, onEnd);
  return thumbnail;
}

export const ImageDragTool = { createImageDragTool, createElementDragTool, updateBody, getComputedNumber };
