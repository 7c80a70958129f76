import type { Filters } from "./filters.ts";
import {
  boundsOf,
  chain,
  cornerOf,
  CORNERS,
  IDENTITY,
  invert,
  mapPoint,
  type Matrix,
  type Point,
  type Rect,
  rotation,
  scaling,
  type Size,
  translation,
} from "./geometry.ts";
import type { PictureObject } from "./PictureObject.ts";

/**
 * The edited picture as an immutable description over the original's pixels. No step draws on the result of another, so
 * that any number of them costs no quality and the history holds no pixels.
 */
export interface Picture {
  /** The size before the turn by `angle`. */
  frame: Size;
  /** From the original's pixels into the frame. */
  matrix: Matrix;
  /** Degrees, clockwise. A crop or a resize makes the turned picture the new frame. */
  angle: number;
  flipped: { x: boolean; y: boolean };
  /** What each crop has left, in the original's pixels. A later turn must not bring the rest back. */
  clips: readonly Point[][];
  filters: Filters;
  masks: readonly PictureObject[];
  /** From back to front. */
  objects: readonly PictureObject[];
}

/** The longest side that a browser's canvas can be relied on to have. */
export const MAX_SIDE = 16_384;

export function createPicture({ width, height }: Size): Picture {
  const untouched = { angle: 0, flipped: { x: false, y: false }, clips: [], filters: {}, masks: [], objects: [] };
  return { frame: { width, height }, matrix: IDENTITY, ...untouched };
}

/** The size of the result in pixels. */
export function sizeOf({ frame, angle }: Picture): Size {
  const corners = CORNERS.map((corner) => mapPoint(rotation(angle), cornerOf({ x: 0, y: 0, ...frame }, corner)));
  const { width, height } = boundsOf(corners);
  return { width: Math.ceil(width), height: Math.ceil(height) };
}

/** From the original's pixels to those of the result. */
export function toResult(picture: Picture): Matrix {
  const { frame, matrix, angle } = picture;
  const { width, height } = sizeOf(picture);
  const toCenter = translation(-frame.width / 2, -frame.height / 2);
  return chain(matrix, toCenter, rotation(angle), translation(width / 2, height / 2));
}

/** @param rect In pixels of the result. */
export function crop(picture: Picture, rect: Rect): Picture {
  const [x, y] = [Math.round(rect.x), Math.round(rect.y)];
  const width = Math.max(Math.round(rect.x + rect.width) - x, 1);
  const height = Math.max(Math.round(rect.y + rect.height) - y, 1);
  const matrix = chain(toResult(picture), translation(-x, -y));
  const clip = CORNERS.map((corner) => mapPoint(invert(matrix), cornerOf({ x: 0, y: 0, width, height }, corner)));
  return { ...picture, frame: { width, height }, matrix, angle: 0, clips: [...picture.clips, clip] };
}

export function resize(picture: Picture, frame: Size): Picture {
  const { width, height } = sizeOf(picture);
  const matrix = chain(toResult(picture), scaling(frame.width / width, frame.height / height));
  return { ...picture, frame, matrix, angle: 0 };
}

/** Mirrors the picture as it is seen: "x" swaps left and right, however it is turned. */
export function flip(picture: Picture, axis: "x" | "y"): Picture {
  const { frame, flipped } = picture;
  const mirror: Matrix = axis === "x" ? [-1, 0, 0, 1, frame.width, 0] : [1, 0, 0, -1, 0, frame.height];
  const matrix = chain(picture.matrix, mirror);
  return { ...picture, matrix, angle: 0 - picture.angle, flipped: { ...flipped, [axis]: !flipped[axis] } };
}

export function resetFlip(picture: Picture): Picture {
  return (["x", "y"] as const).filter((axis) => picture.flipped[axis]).reduce(flip, picture);
}

/** Replaces the object of that id, or adds this one in front. */
export function putObject(picture: Picture, object: PictureObject): Picture {
  const index = picture.objects.findIndex(({ id }) => id === object.id);
  return { ...picture, objects: index < 0 ? [...picture.objects, object] : picture.objects.with(index, object) };
}

export function removeObject(picture: Picture, id: number): Picture {
  return { ...picture, objects: picture.objects.filter((object) => object.id !== id) };
}
