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
  // Opening a note draws thousands of texts, with nothing to compare them to.
  if (!parent.firstChild) {
    for (const description of wanted) descriptions.set(parent.appendChild(createElement(description)), description);
    return;
  }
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
  // A change leaves the runs before it at their index, and those after it at their distance from the end.
  const shift = live.length - wanted.length;
  const take = (description: VirtualElement, index: number, fits: typeof shows) => {
    const candidates = description.attributes.id ? live : [live[index], live[index + shift]];
    const found = candidates.find((node) => node && unused.has(node) && fits(node, description));
    if (found) unused.delete(found);
    return found;
  };
  const unchanged = wanted.map((description, index) => take(description, index, shows));
  const nodes = wanted.map((description, index) => {
    const kept = unchanged[index] ?? take(description, index, isReusableRun);
    if (kept instanceof HTMLElement && !unchanged[index]) {
      patchAttributes(kept, description);
      patchText(kept, description);
    }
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
  const drawn = descriptions.get(node);
  if (description.run) {
    const hasText = isReusableRun(node, description) && node.textContent === description.children[0];
    return hasText && drawn?.attributes.class === description.attributes.class && isEqual(drawn?.run, description.run);
  }
  return drawn?.attributes.id === description.attributes.id && isEqual(drawn, description);
}

/** Whether the node is a run that can be made to show the description. That is far cheaper than a new element. */
function isReusableRun(node: Node, description: VirtualElement): boolean {
  const drawn = descriptions.get(node);
  if (!drawn?.run || !description.run || drawn.tag !== description.tag) return false;
  const holdsOneText = node.firstChild instanceof Text && node.firstChild === node.lastChild;
  return holdsOneText && !describesComposition(drawn) && !describesComposition(description);
}

function patchAttributes(run: HTMLElement, { attributes }: VirtualElement): void {
  const old = descriptions.get(run)?.attributes ?? {};
  for (const name of Object.keys(old)) {
    if (!(name in attributes)) run.removeAttribute(name);
  }
  for (const [name, value] of Object.entries(attributes)) {
    if (old[name] !== value) run.setAttribute(name, value);
  }
}

/** Replaces only the units that differ, so that positions and spelling marks around them survive. */
function patchText(run: Node, description: VirtualElement): void {
  const node = run.firstChild;
  const [text] = description.children;
  if (!(node instanceof Text) || typeof text !== "string") return;
  const old = node.data;
  if (old === text) return;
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
  for (const child of description.children) element.append(typeof child === "string" ? child : createElement(child));
  return element;
}

function describesComposition({ run, attributes }: VirtualElement): boolean {
  return run !== undefined && attributes.class?.endsWith(EDITOR_CLASS.COMPOSITION) === true;
}
