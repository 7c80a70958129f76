import {
  chain,
  CORNERS,
  distanceToSegment,
  type Matrix,
  type Point,
  type Rect,
  type Size,
  translation,
} from "./geometry.ts";

export type ShapeName = "Rectangle" | "Circle" | "Triangle";
export type IconName = "Arrow" | "Arrow2" | "Arrow3" | "Star" | "Star2" | "Polygon" | "Location" | "Heart" | "Bubble";

/** What the menu of each kind of object sets. Lengths are pixels of the picture. */
export interface Styles {
  draw: { color: string; strokeWidth: number };
  /** A colour of null paints nothing. */
  shape: { fill: string | null; stroke: string | null; strokeWidth: number };
  icon: { color: string };
  text: {
    color: string;
    fontSize: number;
    bold: boolean;
    italic: boolean;
    underline: boolean;
    align: "left" | "center" | "right";
  };
}

export type Content =
  /** The points are shares of the object's size, so that they follow it. */
  | ({ kind: "draw"; points: readonly Point[] } & Styles["draw"])
  | ({ kind: "shape"; shape: ShapeName } & Styles["shape"])
  | ({ kind: "icon"; icon: IconName } & Styles["icon"])
  | ({ kind: "text"; text: string } & Styles["text"])
  /** A file of the user's: an icon of their own, or a mask that is not applied yet. The painter has its pixels. */
  | { kind: "image" | "mask"; imageId: number };

/**
 * Something placed on the picture: a box around its own origin. `matrix` leads from there to the pixels of the original
 * picture, so that cropping, turning and resizing carry the object along without touching it.
 */
export type PictureObject = Content & Size & { id: number; matrix: Matrix };

export type TextObject = Extract<PictureObject, { kind: "text" }>;

export function boxOf({ width, height }: Size): Rect {
  return { x: -width / 2, y: -height / 2, width, height };
}

/** Gives the object another size, while the corner opposite to the given one stays where it is. */
export function stretch<T extends PictureObject>(object: T, size: Size, corner: Point): T {
  const shift = translation(
    (corner.x * (size.width - object.width)) / 2,
    (corner.y * (size.height - object.height)) / 2,
  );
  return { ...object, ...size, matrix: chain(shift, object.matrix) };
}

const CIRCLE = Array.from({ length: 33 }, (_, step) => (step * Math.PI) / 16);

const SHAPE_OUTLINES: Record<ShapeName, Point[]> = {
  Rectangle: [...CORNERS, ...CORNERS.slice(0, 1)].map(({ x, y }) => ({ x: x / 2, y: y / 2 })),
  Circle: CIRCLE.map((angle) => ({ x: Math.cos(angle) / 2, y: Math.sin(angle) / 2 })),
  Triangle: [
    { x: 0, y: -0.5 },
    { x: 0.5, y: 0.5 },
    { x: -0.5, y: 0.5 },
    { x: 0, y: -0.5 },
  ],
};

/** The line of a stroke or around a shape, in the object's own coordinates. */
export function outlineOf(object: Extract<PictureObject, { kind: "draw" | "shape" }>): Point[] {
  const shares = object.kind === "draw" ? object.points : SHAPE_OUTLINES[object.shape];
  return shares.map(({ x, y }) => ({ x: x * object.width, y: y * object.height }));
}

/** @param point In the object's own coordinates, as is the slack. */
export function isInBox(object: PictureObject, point: Point, slack: number): boolean {
  return Math.abs(point.x) <= object.width / 2 + slack && Math.abs(point.y) <= object.height / 2 + slack;
}

/** Whether the point is on what the object paints. The inside of a stroke or of a hollow shape is not. */
export function isOnPaint(object: PictureObject, point: Point, slack: number): boolean {
  if (object.kind !== "draw" && (object.kind !== "shape" || object.fill)) return isInBox(object, point, slack);
  const line = outlineOf(object);
  const reach = object.strokeWidth / 2 + slack;
  return line.some((from, index) => distanceToSegment(point, from, line[index + 1] ?? from) <= reach);
}
