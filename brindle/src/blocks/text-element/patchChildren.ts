/** Brings the children of a text element to a description of them, touching only what differs. */
import { isEqual } from "es-toolkit";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { isCompositionRun } from "./textLength.ts";
import type { VirtualElement } from "./VirtualElement.ts";

const descriptions = new WeakMap<Node, VirtualElement>();

/** What a child of a text element was last drawn from; nothing for a node that the browser made. */
export function getDescription(node: Node): VirtualElement | undefined {
  return descriptions.get(node);
}

/** A live composition run is neither moved nor rewritten: the input method would lose its place. */
export function patchChildren(parent: HTMLElement, wanted: VirtualElement[]): void {
  const live = [...parent.childNodes];
  const liveIndex = live.findIndex(isCompositionRun);
  const wantedIndex = liveIndex < 0 ? -1 : wanted.findIndex(describesComposition);
  const composition = live[liveIndex];
  const description = wanted[wantedIndex];
  if (composition instanceof HTMLElement && description) {
    patchStretch(parent, live.slice(0, liveIndex), wanted.slice(0, wantedIndex), composition);
    patchStretch(parent, live.slice(liveIndex + 1), wanted.slice(wantedIndex + 1), null);
  } else {
    patchStretch(parent, live, wanted, null);
  }
}

/** Turns the neighbouring nodes `live`, which end before `following`, into `wanted`. */
function patchStretch(parent: HTMLElement, live: ChildNode[], wanted: VirtualElement[], following: Node | null): void {
  const unused = new Set(live);
  const take = (node: ChildNode | undefined) => (node && unused.delete(node) ? node : undefined);
  // A change leaves the runs before it at their index, and those after it at their distance from the end.
  const shift = live.length - wanted.length;
  const unchanged = wanted.map((description, index) => {
    const candidates = description.attributes.id ? live : [live[index], live[index + shift]];
    return take(candidates.find((node) => node && unused.has(node) && shows(node, description)));
  });
  const nodes = wanted.map((description, index) => {
    const previous = live[index];
    const kept = unchanged[index] ?? (previous && hasSameLook(previous, description) ? take(previous) : undefined);
    if (kept && !unchanged[index]) patchText(kept, description);
    const node = kept ?? createElement(description);
    descriptions.set(node, description);
    return node;
  });
  for (const node of unused) node.remove();
  let next = following;
  for (const node of nodes.reverse()) {
    if (node.parentNode !== parent || node.nextSibling !== next) parent.insertBefore(node, next);
    next = node;
  }
}

/** A run is compared by what it shows now, since the user types into it; a box by what it was drawn from. */
function shows(node: Node, description: VirtualElement): boolean {
  if (description.tag === "br") return node instanceof HTMLBRElement;
  if (description.run) return hasSameLook(node, description) && node.textContent === description.children[0];
  const drawn = descriptions.get(node);
  return drawn?.attributes.id === description.attributes.id && isEqual(drawn, description);
}

/** Whether the node is a run that differs from the description in its text at most. */
function hasSameLook(node: Node, description: VirtualElement): boolean {
  const drawn = descriptions.get(node);
  if (!drawn?.run || !description.run || drawn.tag !== description.tag) return false;
  const holdsOneText = node.firstChild instanceof Text && node.firstChild === node.lastChild;
  return holdsOneText && !describesComposition(drawn) && isEqual(drawn.attributes, description.attributes);
}

/** Replaces only the units that differ, so that positions and spelling marks around them survive. */
function patchText(run: Node, description: VirtualElement): void {
  const node = run.firstChild;
  const [text] = description.children;
  if (!(node instanceof Text) || typeof text !== "string") return;
  const old = node.data;
  const shared = Math.min(old.length, text.length);
  let head = 0;
  while (head < shared && old[head] === text[head]) head++;
  let tail = 0;
  while (tail < shared - head && old.at(-1 - tail) === text.at(-1 - tail)) tail++;
  node.replaceData(head, old.length - head - tail, text.slice(head, text.length - tail));
}

function createElement(description: VirtualElement): HTMLElement {
  const element = document.createElement(description.tag);
  for (const [name, value] of Object.entries(description.attributes)) element.setAttribute(name, value);
  element.append(...description.children.map((child) => (typeof child === "string" ? child : createElement(child))));
  return element;
}

function describesComposition({ run, attributes }: VirtualElement): boolean {
  return run !== undefined && attributes.class?.endsWith(EDITOR_CLASS.COMPOSITION) === true;
}
