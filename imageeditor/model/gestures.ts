// What a press and a drag on the picture do. All points are in pixels of the result.
import { clamp } from "es-toolkit";
import { type EditSession, KIND_TITLES } from "./EditSession.ts";
import {
  boundsOf,
  centerOf,
  chain,
  contains,
  cornerOf,
  CORNERS,
  distance,
  invert,
  mapPoint,
  type Matrix,
  type Point,
  type Rect,
  rotation,
  type Size,
  translation,
} from "./geometry.ts";
import { putObject, toResult } from "./Picture.ts";
import { boxOf, type Content, isInBox, isOnPaint, type PictureObject, stretch } from "./PictureObject.ts";

/** The handles of the selected object, in pixels of the screen. */
export interface SelectionStyle {
  cornerSize: number;
  rotatingPointOffset: number;
}

export interface Gesture {
  /** @param isEven Shift is held: sides stay in proportion, and angles are whole steps. */
  move(point: Point, isEven: boolean): void;
  end(): void;
}

/** In pixels of the screen: how far a click may slip, or miss a line. */
const SLACK = 4;
const ORIGIN = { x: 0, y: 0 };

/** From the object's own coordinates to the result. */
function placeOf(session: EditSession, object: PictureObject): Matrix {
  return chain(object.matrix, toResult(session.picture));
}

export function getHandles(session: EditSession, object: PictureObject, style: SelectionStyle) {
  const place = placeOf(session, object);
  const [center, top] = [mapPoint(place, ORIGIN), mapPoint(place, { x: 0, y: -object.height / 2 })];
  const share = style.rotatingPointOffset / session.viewport.scale / distance(center, top);
  return {
    corners: CORNERS.map((corner) => mapPoint(place, cornerOf(boxOf(object), corner))),
    top,
    turner: { x: top.x + (top.x - center.x) * share, y: top.y + (top.y - center.y) * share },
  };
}

/** Tells a drag from a click: `move` hears of nothing until the pointer has left the place of the press. */
function drag(session: EditSession, start: Point, move: Gesture["move"], end: (hasMoved: boolean) => void): Gesture {
  let hasMoved = false;
  return {
    move(point, isEven) {
      hasMoved ||= distance(start, point) * session.viewport.scale >= SLACK;
      if (hasMoved) move(point, isEven);
    },
    end: () => end(hasMoved),
  };
}

type Change = (point: Point, isEven: boolean) => PictureObject;

function changeObject(session: EditSession, object: PictureObject, start: Point, change: Change): Gesture {
  return drag(
    session,
    start,
    (point, isEven) => session.preview(putObject(session.picture, change(point, isEven))),
    () => session.commit(session.picture, KIND_TITLES[object.kind], "Change"),
  );
}

/** Moves the object by a map of the result's pixels. */
function transform(session: EditSession, object: PictureObject, ...steps: Matrix[]): PictureObject {
  return { ...object, matrix: chain(placeOf(session, object), ...steps, invert(toResult(session.picture))) };
}

function turning(session: EditSession, object: PictureObject, start: Point): Change {
  const { x, y } = mapPoint(placeOf(session, object), ORIGIN);
  const angleOf = (point: Point) => (Math.atan2(point.y - y, point.x - x) * 180) / Math.PI;
  return (point, isEven) => {
    const angle = angleOf(point) - angleOf(start);
    const turn = rotation(isEven ? Math.round(angle / 15) * 15 : angle);
    return transform(session, object, translation(-x, -y), turn, translation(x, y));
  };
}

function stretching(session: EditSession, object: PictureObject, start: Point, corner: Point): Change {
  const toOwn = invert(placeOf(session, object));
  const from = mapPoint(toOwn, start);
  return (point, isEven) => {
    const to = mapPoint(toOwn, point);
    const width = Math.max(object.width + corner.x * (to.x - from.x), 2);
    const height = Math.max(object.height + corner.y * (to.y - from.y), 2);
    if (!isEven && object.kind !== "text") return stretch(object, { width, height }, corner);
    const factor = (width + height) / (object.width + object.height);
    const scaled = stretch(object, { width: object.width * factor, height: object.height * factor }, corner);
    return scaled.kind === "text" ? { ...scaled, fontSize: scaled.fontSize * factor } : scaled;
  };
}

/** The box from a fixed corner towards the pointer, kept in a ratio and within bounds where these are given. */
function spanBox(anchor: Point, point: Point, ratio: number | null, bounds?: Size): Rect {
  const [isLeft, isUp] = [point.x < anchor.x, point.y < anchor.y];
  const maxWidth = bounds ? (isLeft ? anchor.x : bounds.width - anchor.x) : Infinity;
  const maxHeight = bounds ? (isUp ? anchor.y : bounds.height - anchor.y) : Infinity;
  let width = Math.min(Math.abs(point.x - anchor.x), maxWidth);
  let height = Math.min(Math.abs(point.y - anchor.y), maxHeight);
  if (ratio) {
    width = Math.min(Math.max(width, height * ratio), maxWidth, maxHeight * ratio);
    height = width / ratio;
  }
  return { x: isLeft ? anchor.x - width : anchor.x, y: isUp ? anchor.y - height : anchor.y, width, height };
}

function cropping(session: EditSession, start: Point, reach: number): Gesture {
  const { cropBox: box, size } = session;
  const corner = box && CORNERS.find((each) => distance(cornerOf(box, each), start) <= reach);
  const anchor =
    box && corner
      ? cornerOf(box, { x: -corner.x, y: -corner.y })
      : { x: clamp(start.x, 0, size.width), y: clamp(start.y, 0, size.height) };
  const move: Gesture["move"] = (point, isEven) => {
    if (box && !corner && contains(box, start)) {
      const x = clamp(box.x + point.x - start.x, 0, size.width - box.width);
      const y = clamp(box.y + point.y - start.y, 0, size.height - box.height);
      return session.setCropBox({ ...box, x, y });
    }
    const spanned = spanBox(anchor, point, session.cropRatio ?? (isEven ? 1 : null), size);
    session.setCropBox(spanned.width >= 1 && spanned.height >= 1 ? spanned : null);
  };
  return drag(session, start, move, () => {});
}

/** The same direction, rounded to a multiple of 45 degrees. */
function evenEnd(start: Point, point: Point): Point {
  const angle = (Math.round((Math.atan2(point.y - start.y, point.x - start.x) * 4) / Math.PI) * Math.PI) / 4;
  const length = distance(start, point);
  return { x: start.x + length * Math.cos(angle), y: start.y + length * Math.sin(angle) };
}

function drawing(session: EditSession, start: Point): Gesture {
  const { picture, styles, tools } = session;
  let path = [start];
  const show = () => {
    const bounds = boundsOf(path);
    const center = centerOf(bounds);
    const [width, height] = [Math.max(bounds.width, 1), Math.max(bounds.height, 1)];
    const points = path.map(({ x, y }) => ({ x: (x - center.x) / width, y: (y - center.y) / height }));
    const rect = { x: center.x - width / 2, y: center.y - height / 2, width, height };
    session.preview(putObject(picture, session.createObject({ kind: "draw", points, ...styles.draw }, rect)));
  };
  show();
  return {
    move(point, isEven) {
      if (tools.isStraight) path = [start, isEven ? evenEnd(start, point) : point];
      else path.push(point);
      show();
    },
    end: () => session.commit(session.picture, "Draw", tools.isStraight ? "Straight" : "Free"),
  };
}

/** A drag gives the object its box. A click makes one of a handy size, unless it only ends a selection. */
function placing(session: EditSession, start: Point, content: Content, name: string, isClickUsed: boolean): Gesture {
  const { picture, size } = session;
  const show = (rect: Rect) => {
    const box = { ...rect, width: Math.max(rect.width, 1), height: Math.max(rect.height, 1) };
    session.preview(putObject(picture, session.createObject(content, box)));
  };
  const end = (hasMoved: boolean) => {
    if (!hasMoved && isClickUsed) return;
    const side = Math.max(size.width, size.height) / 8;
    if (!hasMoved) show({ x: start.x - side / 2, y: start.y - side / 2, width: side, height: side });
    session.commit(session.picture, KIND_TITLES[content.kind], name);
    session.select(session.picture.objects.at(-1));
  };
  return drag(session, start, (point, isEven) => show(spanBox(start, point, isEven ? 1 : null)), end);
}

function hits(session: EditSession, object: PictureObject, point: Point, test: typeof isInBox): boolean {
  const place = placeOf(session, object);
  return test(object, mapPoint(invert(place), point), SLACK / session.viewport.scale / Math.hypot(place[0], place[1]));
}

/** With the brush in hand only the selected object can be taken, so that one can draw over the others. */
function findObject(session: EditSession, point: Point): PictureObject | undefined {
  const { selected, menu, picture } = session;
  const painted =
    menu === "draw" && !selected
      ? undefined
      : picture.objects.findLast((each) => hits(session, each, point, isOnPaint));
  return painted ?? (selected && hits(session, selected, point, isInBox) ? selected : undefined);
}

function grabHandle(session: EditSession, start: Point, style: SelectionStyle, reach: number): Gesture | null {
  const { selected } = session;
  if (!selected) return null;
  const { corners, turner } = getHandles(session, selected, style);
  if (distance(turner, start) <= reach)
    return changeObject(session, selected, start, turning(session, selected, start));
  // The handles of a small object cover it, and its middle must still move it.
  const toCenter = distance(mapPoint(placeOf(session, selected), ORIGIN), start);
  const corner = CORNERS[corners.findIndex((point) => distance(point, start) <= Math.min(reach, toCenter))];
  return corner ? changeObject(session, selected, start, stretching(session, selected, start, corner)) : null;
}

/** Null when there is nothing to drag. */
export function startGesture(session: EditSession, start: Point, style: SelectionStyle): Gesture | null {
  const { viewport, menu, styles, tools } = session;
  if (session.isHandOn)
    return { move: ({ x, y }) => viewport.panBy({ x: x - start.x, y: y - start.y }), end: () => {} };
  const reach = (style.cornerSize / 2 + SLACK) / viewport.scale;
  if (menu === "crop") return cropping(session, start, reach);

  const hadSelection = session.selected !== undefined;
  session.finishTyping();
  const grabbed = grabHandle(session, start, style, reach);
  if (grabbed) return grabbed;

  const object = findObject(session, start);
  session.select(object);
  if (object) {
    const moving: Change = ({ x, y }) => transform(session, object, translation(x - start.x, y - start.y));
    return changeObject(session, object, start, moving);
  }

  const isClickUsed = hadSelection || !contains({ ...ORIGIN, ...session.size }, start);
  switch (menu) {
    case "draw":
      return hadSelection ? null : drawing(session, start);
    case "shape":
      return placing(session, start, { kind: "shape", shape: tools.shape, ...styles.shape }, tools.shape, isClickUsed);
    case "icon":
      return placing(session, start, { kind: "icon", icon: tools.icon, ...styles.icon }, tools.icon, isClickUsed);
    case "text":
      // At the release, since the press would take the focus from the text's field again.
      return isClickUsed ? null : { move: () => {}, end: () => session.startText(start) };
    default:
      return null;
  }
}
