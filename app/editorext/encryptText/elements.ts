import lock from "lucide-static/icons/lock.svg?raw";
import lockKeyhole from "lucide-static/icons/lock-keyhole.svg?raw";
import lockOpen from "lucide-static/icons/lock-open.svg?raw";
import close from "lucide-static/icons/x.svg?raw";

/** The inline fill outranks the editor's sheets, which fill drawings with the text colour. */
function toIcon(svg: string): string {
  const attributes = 'aria-hidden="true" style="fill:none;width:16px;height:16px;flex:none"';
  return svg.slice(svg.indexOf("<svg")).replace("<svg", `<svg ${attributes}`).replace(/>\s+/g, ">");
}

export const ICONS = { block: toIcon(lockKeyhole), locked: toIcon(lock), open: toIcon(lockOpen), close: toIcon(close) };

/** A text of the block's own family in the editor's catalogue. */
export function text(key: string, values?: Record<string, string>): string {
  return window.Brindle.t(`encryptText.${key}`, values);
}

/** Appends a new element. `icon` is markup of our own; the label is plain text. */
export function add<Tag extends keyof HTMLElementTagNameMap>(
  parent: HTMLElement | null,
  tag: Tag,
  className: string,
  label = "",
  icon = "",
): HTMLElementTagNameMap[Tag] {
  const element = Object.assign(document.createElement(tag), { className, innerHTML: icon });
  if (label) element.append(label);
  parent?.append(element);
  return element;
}

/** A press on the element then takes neither the focus nor the selection from where they are. */
export function keepFocusOnPress(element: HTMLElement): void {
  element.addEventListener("mousedown", (event) => {
    event.preventDefault();
    event.stopPropagation();
  });
}
