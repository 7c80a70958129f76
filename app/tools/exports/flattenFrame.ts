const HEADING = ":is(h1, h2, h3, h4, h5, h6)";

function rulesOf(sheet: CSSStyleSheet): string {
  try {
    return [...sheet.cssRules].map(({ cssText }) => cssText).join("\n");
  } catch {
    // A sheet of another site cannot be read; the text is printed without it.
    return "";
  }
}

/**
 * Puts a copy of a frame's page in its place, under the frame's own styles. A frame is printed like one tall picture:
 * it would begin on a new sheet, and be cut through its lines.
 *
 * @returns The copy's pictures, which the page's own search doesn't find.
 */
export async function flattenFrame(frame: HTMLIFrameElement): Promise<HTMLImageElement[]> {
  const source = frame.contentDocument;
  if (!source) return [];
  const copy = document.importNode(source.documentElement, true);
  const pictures = [...copy.querySelectorAll("img")];
  // Their addresses are relative to the frame's.
  for (const [index, image] of pictures.entries()) image.src = source.images[index]?.src ?? "";
  for (const unwanted of copy.querySelectorAll("head, script, link, style, iframe")) unwanted.remove();

  const sheet = new CSSStyleSheet();
  const rules = [...source.styleSheets].map(rulesOf).join("\n").replaceAll(":root", "html");
  // The room below the text could take a page of its own, and so could a heading that stays with a tall picture. Where a
  // page has nothing but headlines, it would begin on a new sheet, and the last one on each would be torn apart.
  const ownRules = `html, body { height: auto !important; overflow: visible !important; padding-bottom: 0 }
    ${HEADING}:not(:last-child, :has(+ img, + * img, + ${HEADING} + ${HEADING} + ${HEADING})) { break-after: avoid }`;
  sheet.replaceSync(`${rules}\n${ownRules}`);
  const host = document.createElement("div");
  const root = host.attachShadow({ mode: "open" });
  root.adoptedStyleSheets = [sheet];
  root.append(copy);
  frame.replaceWith(host);
  await Promise.allSettled(pictures.map((image) => image.decode()));
  return pictures;
}
