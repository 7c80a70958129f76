// Writes the colours of a slide as the package that draws it reads them.

const brush = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;

/** Colours can have names, which are nearly those of style sheets. */
function nameToCode(name: string): string {
  brush.fillStyle = "#000";
  brush.fillStyle = name
    .replace(/^dk/, "dark")
    .replace(/^lt/, "light")
    .replace(/^med(?!ium)/, "medium");
  return brush.fillStyle.slice(1);
}

/** The package takes a tint for the share of white, and office programs for that of the colour, by the light it gives. */
function writeTint(share: number): string {
  const light = 1 - share / 100_000;
  const white = light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;
  return `<a:tint val="${Math.round(white * 100_000)}"/>`;
}

export const writeColors = (part: string) =>
  part
    .replace(/(<\/?a:)prstClr(?: val="(\w+)")?/g, (_, start: string, name?: string) =>
      name ? `${start}srgbClr val="${nameToCode(name)}"` : `${start}srgbClr`,
    )
    .replace(/<a:tint val="(\d+)"\/>/g, (_, share: string) => writeTint(Number(share)));
