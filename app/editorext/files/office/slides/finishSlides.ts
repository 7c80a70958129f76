// Mends drawn slides where nothing that their file could say would.

/** Begins the name of a picture whose looks the package that draws it doesn't know: how much it covers, and how round it is. */
const PICTURE = "\ue001";

export const markPicture = (opacity: number, roundness: number) => `${PICTURE}${opacity}/${roundness}`;

function finishPicture(picture: Element): void {
  const [opacity = "", roundness = ""] = (picture.getAttribute("aria-label") ?? "").slice(1).split("/");
  picture.removeAttribute("aria-label");
  picture.setAttribute("opacity", opacity);
  const frame = picture.querySelector("clipPath > rect");
  const [width = 0, height = 0] = ["width", "height"].map((side) => Number(frame?.getAttribute(side)));
  const isOval = roundness === "0.5";
  frame?.setAttribute("rx", String((isOval ? width : Math.min(width, height)) * Number(roundness)));
  frame?.setAttribute("ry", String((isOval ? height : Math.min(width, height)) * Number(roundness)));
}

/** A colour that stands for the ground of the slide. A slide can have another one than the layout that holds the shape. */
export const GROUND = "371905";

function fillAsGround(shape: Element): void {
  // A picture behind all shows through.
  const ground = shape.closest("svg")?.querySelector(":scope > rect");
  shape.setAttribute("fill", ground?.getAttribute("fill") ?? "none");
}

/** A shape that was drawn freely has a scale of its own, by which its line would be too thin to see. */
function finishLine(path: Element): void {
  const [scaleX = 1, scaleY = 1] = (path.getAttribute("transform")?.match(/[\d.e-]+/g) ?? []).slice(-2).map(Number);
  for (const name of ["stroke-width", "stroke-dasharray"]) {
    const lengths =
      path
        .closest(`[${name}]`)
        ?.getAttribute(name)
        ?.match(/[\d.]+/g) ?? [];
    const scaled = lengths.map((length) => Number(length) / Math.sqrt(scaleX * scaleY));
    if (scaled.length > 0 && scaled.every(Number.isFinite)) path.setAttribute(name, scaled.join(" "));
  }
}

/** No Chinese or Japanese line begins with these: they hang on the one before. */
const ENDS = /^[、。，．：；！？）〕】》」』]+/;

function hangEnds(line: Element): void {
  const [ends = ""] = ENDS.exec(line.textContent) ?? [];
  const before = line.previousElementSibling;
  const goesOn = line.nextElementSibling && !line.nextElementSibling.hasAttribute("dy");
  if (!ends || !before || (goesOn && ends === line.textContent)) return;
  before.append(ends);
  if (ends === line.textContent) line.remove();
  else line.textContent = line.textContent.slice(ends.length);
}

/** The colour of a field in the place of what can't be drawn. */
export const LEFT_OUT = "371906";
/** The package that draws slides writes this where a picture is of a kind that browsers don't know. */
const UNDRAWN = /^\[[EW]MF\]$/;

function nameLeftOut(field: Element): void {
  const place = field.ownerDocument.createElementNS(field.namespaceURI, "foreignObject");
  for (const side of ["width", "height"]) place.setAttribute(side, field.getAttribute(side) ?? "");
  place.innerHTML = `<div class="left-out"></div>`;
  field.replaceWith(place);
}

export function finishSlides(page: DocumentFragment): void {
  // A bullet is as large as its line, and of its colour, unless the file tells. The line has a place beside it.
  for (const bullet of page.querySelectorAll("svg tspan:not([font-size]), svg tspan:not([fill])")) {
    const line = bullet.nextElementSibling;
    if (!line?.hasAttribute("x") || line.hasAttribute("dy")) continue;
    for (const name of ["font-size", "fill"])
      if (!bullet.hasAttribute(name)) bullet.setAttribute(name, line.getAttribute(name) ?? "");
  }
  for (const letters of page.querySelectorAll("svg tspan[baseline-shift]"))
    letters.setAttribute("font-size", `${Number.parseFloat(letters.getAttribute("font-size") ?? "") * (2 / 3)}pt`);
  for (const line of page.querySelectorAll("svg tspan[dy]")) hangEnds(line);
  for (const text of page.querySelectorAll("svg rect + text")) {
    if (text.childElementCount > 0 || !UNDRAWN.test(text.textContent)) continue;
    text.previousElementSibling?.setAttribute("fill", `#${LEFT_OUT}`);
    text.remove();
  }
  for (const field of page.querySelectorAll(`svg rect[fill="#${LEFT_OUT}"]`)) nameLeftOut(field);
  for (const shape of page.querySelectorAll(`svg [fill="#${GROUND}"]`)) fillAsGround(shape);
  for (const path of page.querySelectorAll('svg path[transform^="scale("]')) finishLine(path);
  for (const picture of page.querySelectorAll(`svg [aria-label^="${PICTURE}"]`)) finishPicture(picture);
}
