import { applyFilters, toStencil } from "../model/filters.ts";
import type { Point, Size } from "../model/geometry.ts";
import { type Picture, sizeOf, toResult } from "../model/Picture.ts";
import { outlineOf, type PictureObject } from "../model/PictureObject.ts";
import { ICON_PATHS, ICON_SIDE } from "./iconPaths.ts";
import { paintText } from "./textLayout.ts";

type Context = CanvasRenderingContext2D;

function createContext({ width, height }: Size): Context {
  const context = Object.assign(document.createElement("canvas"), { width, height }).getContext("2d");
  if (!context) throw new Error("no canvas of this size");
  return context;
}

/** Decodes a picture at its full size. @throws When it is none. */
export async function decodePicture(url: string): Promise<HTMLCanvasElement> {
  const image = Object.assign(new Image(), { src: url });
  await image.decode();
  const context = createContext({ width: image.naturalWidth, height: image.naturalHeight });
  context.drawImage(image, 0, 0, image.naturalWidth, image.naturalHeight);
  return context.canvas;
}

function copyOf(source: HTMLCanvasElement, change: (pixels: ImageData) => void): Context {
  const context = createContext(source);
  context.drawImage(source, 0, 0);
  const pixels = context.getImageData(0, 0, source.width, source.height);
  change(pixels);
  context.putImageData(pixels, 0, 0);
  return context;
}

export function traceLine(context: Context, points: readonly Point[]): void {
  context.beginPath();
  if (points[0]) context.moveTo(points[0].x, points[0].y);
  for (const { x, y } of points) context.lineTo(x, y);
}

/** Draws the states of one picture, for the screen and for the file alike. */
export class Painter {
  private readonly images: HTMLCanvasElement[] = [];
  private filtered?: Pick<Picture, "filters" | "masks"> & { canvas: HTMLCanvasElement };

  constructor(private readonly original: HTMLCanvasElement) {}

  /** Gives the `imageId` by which objects name it. */
  addImage(image: HTMLCanvasElement): number {
    return this.images.push(image) - 1;
  }

  /** In pixels of the result. `opacityOf` lets the screen show an object otherwise than it is saved. */
  paint(context: Context, picture: Picture, opacityOf: (object: PictureObject) => number = () => 1): void {
    const { width, height } = sizeOf(picture);
    context.save();
    context.imageSmoothingQuality = "high";
    context.beginPath();
    context.rect(0, 0, width, height);
    context.clip();
    context.transform(...toResult(picture));

    context.save();
    for (const clip of picture.clips) {
      traceLine(context, clip);
      context.clip();
    }
    context.drawImage(this.getFiltered(picture), 0, 0);
    context.restore();

    for (const object of picture.objects) {
      context.save();
      context.globalAlpha = opacityOf(object);
      context.transform(...object.matrix);
      this.paintObject(context, object);
      context.restore();
    }
    context.restore();
  }

  /** A PNG of the result's full size. @throws When the browser cannot make one that large. */
  toDataURL(picture: Picture): string {
    const context = createContext(sizeOf(picture));
    this.paint(context, picture);
    const url = context.canvas.toDataURL("image/png");
    if (!url.startsWith("data:image/png")) throw new Error("the picture is too large");
    return url;
  }

  /** The original under its filters and masks, kept until these change. */
  private getFiltered({ filters, masks }: Picture): HTMLCanvasElement {
    if (masks.length === 0 && Object.keys(filters).length === 0) return this.original;
    if (this.filtered?.filters === filters && this.filtered.masks === masks) return this.filtered.canvas;
    const context = copyOf(this.original, (pixels) => applyFilters(pixels, filters));
    context.globalCompositeOperation = "destination-in";
    for (const mask of masks) {
      const image = "imageId" in mask && this.images[mask.imageId];
      if (!image) continue;
      context.setTransform(...mask.matrix);
      context.drawImage(copyOf(image, toStencil).canvas, -mask.width / 2, -mask.height / 2, mask.width, mask.height);
    }
    this.filtered = { filters, masks, canvas: context.canvas };
    return context.canvas;
  }

  private paintObject(context: Context, object: PictureObject): void {
    const { width, height } = object;
    switch (object.kind) {
      case "draw":
        traceLine(context, outlineOf(object));
        // A line of no length is not drawn, and a click should leave a dot.
        if (object.points.length === 1) context.lineTo(0.01, 0);
        context.lineCap = context.lineJoin = "round";
        context.lineWidth = object.strokeWidth;
        context.strokeStyle = object.color;
        return context.stroke();
      case "shape":
        context.beginPath();
        if (object.shape === "Circle") context.ellipse(0, 0, width / 2, height / 2, 0, 0, 2 * Math.PI);
        else traceLine(context, outlineOf(object));
        context.closePath();
        context.lineWidth = object.strokeWidth;
        context.fillStyle = object.fill ?? "transparent";
        context.strokeStyle = object.stroke ?? "transparent";
        context.fill();
        return context.stroke();
      case "icon":
        context.transform(width / ICON_SIDE, 0, 0, height / ICON_SIDE, -width / 2, -height / 2);
        context.fillStyle = object.color;
        return context.fill(new Path2D(ICON_PATHS[object.icon]), "evenodd");
      case "text":
        return paintText(context, object);
      default: {
        const image = this.images[object.imageId];
        if (image) context.drawImage(image, -width / 2, -height / 2, width, height);
      }
    }
  }
}
