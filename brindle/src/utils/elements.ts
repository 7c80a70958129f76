type Classes = readonly string[] | null;

export function createElement<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  classes?: Classes,
  parent?: Node | null,
  text?: string,
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  if (classes?.length) element.classList.add(...classes);
  parent?.appendChild(element);
  if (text) element.innerText = text;
  return element;
}

/** Makes a label with a check box before its text and returns the box. */
export function createCheckbox(
  classes: Classes,
  parent: Node | null,
  text: string,
  labelClasses?: Classes,
): HTMLInputElement {
  const input = createElement("input", classes);
  input.type = "checkbox";
  createElement("label", labelClasses, parent, text).prepend(input);
  return input;
}

/** @param icon Trusted SVG markup, such as an entry of the icon table. */
export function createIconButton(icon: string, classes?: Classes, parent?: Node | null): HTMLButtonElement {
  const button = createElement("button", classes, parent);
  button.innerHTML = icon;
  return button;
}

export function createButton(text: string, classes?: Classes, parent?: Node | null): HTMLButtonElement {
  const button = createElement("button", classes, parent);
  button.textContent = text;
  return button;
}

/** In its text node, since the marks of a search hold on to that. An unchanged text is not written again. */
export function updateText({ firstChild: node }: Element, text: string): void {
  if (node instanceof Text && node.data !== text) node.data = text;
}

/** Keeps one style element per id. An unchanged text is not written again, since that restyles the whole page. */
export function createStyle(css: string, id: string): HTMLElement {
  const style = document.getElementById(id) ?? Object.assign(createElement("style", null, document.head), { id });
  if (style.textContent !== css) style.textContent = css;
  return style;
}

/** The first descendant with the class, made with the given listeners when there is none. */
export function getElementByClass(
  parent: Element,
  className: string,
  tag: keyof HTMLElementTagNameMap = "div",
  listeners: Record<string, EventListener> = {},
): HTMLElement {
  const found = parent.querySelector<HTMLElement>(`.${CSS.escape(className)}`);
  if (found) return found;
  const element: HTMLElement = createElement(tag, [className], parent);
  for (const [name, listener] of Object.entries(listeners)) element.addEventListener(name, listener);
  return element;
}

export function addClass(element: Element, ...names: string[]): void {
  element.classList.add(...names);
}

/** An element that loses its last class loses the attribute too. */
export function removeClass(node: Node, ...names: string[]): void {
  if (!(node instanceof Element)) return;
  node.classList.remove(...names);
  if (node.classList.length === 0) node.removeAttribute("class");
}

export function hasClass(node: Node | null | undefined, name: string): boolean {
  return node instanceof Element && node.classList.contains(name);
}

export function removeClassByReg(element: Element, pattern: RegExp): void {
  // Unlike `test`, `search` keeps no position between calls with a global pattern.
  removeClass(element, ...[...element.classList].filter((name) => name.search(pattern) >= 0));
}

export function isVisible(element: Element): boolean {
  return element.getClientRects().length > 0;
}
