import { cutIntoPages } from "../../../commons/index.ts";
import { downloadObjectToArrayBuffer } from "../../uikit/imageViewer/download.ts";
import { PAPER } from "./paper.ts";
import { svgToPng } from "./svgToPng.ts";

/** A picture has a little room around it. */
const MAX_HEIGHT_PX = PAPER.heightPx - 15;

function setWidth({ style }: HTMLElement, widthPx: number): void {
  style.setProperty("width", `${widthPx}px`, "important");
  style.setProperty("height", "auto", "important");
}

async function toImage(drawing: SVGSVGElement): Promise<HTMLImageElement | undefined> {
  const png = await svgToPng(new XMLSerializer().serializeToString(drawing));
  if (!png) return undefined;
  const image = Object.assign(new Image(), { src: png.dataUrl });
  setWidth(image, drawing.getBoundingClientRect().width);
  await image.decode();
  drawing.replaceWith(image);
  return image;
}

/** What stands beside others in a line, or scrolls, is never divided between pages. */
function letDivide(image: HTMLElement): void {
  const block = image.closest(".editor-block");
  for (let box = image.parentElement; block && box && box !== block; box = box.parentElement)
    Object.assign(box.style, { display: "block", overflow: "visible" });
}

/** Makes a picture that is taller than a page smaller, or cuts it between its lines. Paper would cut it anywhere. */
export async function fitOntoPages(picture: HTMLImageElement | SVGSVGElement): Promise<void> {
  const { width, height } = picture.getBoundingClientRect();
  if (height <= MAX_HEIGHT_PX) return;
  const image = picture instanceof SVGSVGElement ? await toImage(picture) : picture;
  if (!image) return;
  const hasNeighbour = (image.closest(".editor-images-container")?.querySelectorAll("img").length ?? 1) > 1;
  const file = hasNeighbour ? null : await downloadObjectToArrayBuffer(image.src);
  const pieces = file
    ? await cutIntoPages(new Blob([file.buffer], { type: file.contentType }), MAX_HEIGHT_PX / height)
    : [];
  if (pieces.length === 0) return setWidth(image, (width * MAX_HEIGHT_PX) / height);

  const lines = pieces.map((piece) => {
    const copy = image.cloneNode() as HTMLImageElement;
    copy.src = URL.createObjectURL(piece.file);
    copy.style.display = "inline-block";
    setWidth(copy, width);
    const line = document.createElement("div");
    line.style.lineHeight = "0";
    line.append(copy);
    return { line, copy };
  });
  letDivide(image);
  image.replaceWith(...lines.map(({ line }) => line));
  await Promise.all(lines.map(({ copy }) => copy.decode()));
}
