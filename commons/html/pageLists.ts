// Pages nest lists in several ways. Afterwards each list stands in the item that it belongs to, and counts by ones.
import { MAX_LIST_LEVEL } from "../doc/DocData.ts";
import { isElement } from "./fragments.ts";

type List = HTMLOListElement | HTMLUListElement;

const LISTS = "ol, ul";

function isList(node: Node | null | undefined): node is List {
  return isElement(node) && node.matches(LISTS);
}

function itemsOf(list: List): HTMLLIElement[] {
  return [...list.children].filter((child) => child.nodeName === "LI") as HTMLLIElement[];
}

/** Online editors, and ours, put each item, or each run of one level, into a list of its own, and the level beside it. */
function declaredLevel(list: List): number {
  const [, ownLevel] = /\blevel(\d)\b/.exec(list.className) ?? [];
  const [, inner] = /\blst-\S+-(\d)\b/.exec(list.className) ?? [];
  const level = ownLevel ?? (inner ? Number(inner) + 1 : list.firstElementChild?.getAttribute("data-aria-level"));
  return Number(list.dataset.indent) + 1 || Number(level) || 0;
}

/** Moves a list with a level of its own into the one before it, where that level is. */
function nest(list: List, before: List): void {
  const level = declaredLevel(list);
  if (!level) return;
  let host = before;
  while (declaredLevel(host) < level) {
    const item = host.lastElementChild;
    const inner = item?.lastElementChild;
    if (!isList(inner) || declaredLevel(inner) > level) return item?.append(list);
    host = inner;
  }
  const goesOn = list.nodeName === "UL" || (list as HTMLOListElement).start > 1;
  if (goesOn && host.nodeName === list.nodeName) {
    host.append(...list.children);
    list.remove();
  } else if (host !== before) host.after(list);
}

/** Gives each item its number. One that has another than the next begins a new list. */
function numberItems(list: HTMLOListElement): void {
  let part = list;
  let number = list.start;
  for (const item of itemsOf(list)) {
    if (item.hasAttribute("value") && item.value !== number) {
      number = item.value;
      if (item !== part.firstElementChild) {
        const rest = list.ownerDocument.createElement("ol");
        part.after(rest);
        part = rest;
      }
      part.start = number;
    }
    // An empty item counts too, but the converter drops what holds nothing at all.
    if (!item.firstChild) item.append(list.ownerDocument.createElement("wbr"));
    if (part !== list) part.append(item);
    item.value = number++;
  }
}

function showCheckbox(item: HTMLElement): void {
  for (const icon of item.querySelectorAll(":scope > img")) icon.remove();
  const box = item.ownerDocument.createElement("input");
  box.type = "checkbox";
  box.toggleAttribute("checked", item.ariaChecked === "true");
  item.prepend(box);
}

/** What is nested deeper than ours can be follows on the last level. */
function flatten(root: ParentNode): void {
  const levels = new Map<Element, number>();
  for (const list of root.querySelectorAll(LISTS)) {
    const item = list.parentElement?.closest("li");
    const level = (levels.get(item?.parentElement ?? list) ?? 0) + 1;
    if (level <= MAX_LIST_LEVEL) levels.set(list, level);
    else {
      item?.after(...list.childNodes);
      list.replaceWith(list.ownerDocument.createElement("br"));
    }
  }
}

export function gatherLists(root: ParentNode): void {
  for (const wrapper of root.querySelectorAll("div:has(> :is(ol, ul):only-child)")) {
    if (wrapper.textContent.trim() === wrapper.firstElementChild?.textContent.trim())
      wrapper.replaceWith(...wrapper.children);
  }
  for (const item of root.querySelectorAll<HTMLElement>("li[role=checkbox]")) showCheckbox(item);
  for (const list of root.querySelectorAll<List>(LISTS)) {
    const before = list.previousElementSibling;
    if (isList(list.parentElement) && before?.nodeName === "LI") before.append(list);
    else if (isList(before)) nest(list, before);
  }
  flatten(root);
  for (const list of root.querySelectorAll("ol")) numberItems(list);
}
