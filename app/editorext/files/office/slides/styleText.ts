import { child, DRAWING, find } from "../packageParts.ts";

/** Gives the text of a shape or cell looks for where it has none of its own. */
export function styleText(parent: Element, color: Element | null | undefined, isBold = false): void {
  const body = find(parent, "txBody");
  if (!color || !body) return;
  const list =
    child(body, "lstStyle") ??
    body.insertBefore(document.createElementNS(DRAWING, "lstStyle"), find(body, "p") ?? null);
  if (list.childElementCount > 0) return;
  const looks = list
    .appendChild(document.createElementNS(DRAWING, "lvl1pPr"))
    .appendChild(document.createElementNS(DRAWING, "defRPr"));
  if (isBold) looks.setAttribute("b", "1");
  looks.appendChild(document.createElementNS(DRAWING, "solidFill")).append(color.cloneNode(true));
}
