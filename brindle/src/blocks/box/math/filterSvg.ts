/** All that a typeset formula is drawn with. */
const ELEMENTS = new Set(["svg", "g", "path", "rect", "line", "polygon", "polyline", "ellipse", "circle", "text"]);
const ATTRIBUTES =
  /^(xmlns|viewBox|preserveAspectRatio|width|height|transform|d|points|c?[xy][12]?|r[xy]?|(fill|stroke|font)(-[a-z]+)?)$/;
/** Colours and numbers: a paint must not name a resource. */
const PLAIN_VALUE = /^(?![^]*url\s*\()[^\\]*$/i;

/**
 * Reduces a typeset formula to its shapes. TeX can ask for links, classes, ids and styles, and it comes from anybody who
 * writes in the note.
 */
export function filterSvg(svg: SVGElement): void {
  const { verticalAlign } = svg.style;
  for (const element of [svg, ...svg.querySelectorAll("*")]) {
    if (element.localName === "a") element.replaceWith(...element.childNodes);
    else if (!ELEMENTS.has(element.localName)) element.remove();
    drawRules(element);
    for (const name of element.getAttributeNames()) {
      if (!ATTRIBUTES.test(name) || !PLAIN_VALUE.test(element.getAttribute(name) ?? "")) element.removeAttribute(name);
    }
  }
  svg.style.verticalAlign = verticalAlign;
}

/** The typesetter leaves the lines of arrays to its stylesheet, which a picture file does not have. */
function drawRules(element: Element): void {
  if (!element.matches("[data-line], [data-frame]")) return;
  element.setAttribute("fill", "none");
  if (!element.hasAttribute("stroke-width")) element.setAttribute("stroke-width", "70");
  if (element.matches(".mjx-dashed, .mjx-dotted")) element.setAttribute("stroke-dasharray", "140");
}
