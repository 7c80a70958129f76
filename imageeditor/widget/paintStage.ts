import type { EditSession } from "../model/EditSession.ts";
import { cornerOf, CORNERS, mapPoint, type Point } from "../model/geometry.ts";
import { getHandles, type SelectionStyle } from "../model/gestures.ts";
import type { PictureObject } from "../model/PictureObject.ts";
import { type Painter, traceLine } from "./Painter.ts";

type Context = CanvasRenderingContext2D;

const ACCENT = "#448aff";
const CHECKER_SIDE = 8;

/** What shows through where the picture is transparent. */
function createChecker(context: Context): CanvasPattern | string {
  const tile = new OffscreenCanvas(2 * CHECKER_SIDE, 2 * CHECKER_SIDE).getContext("2d");
  if (!tile) return "white";
  tile.fillStyle = "white";
  tile.fillRect(0, 0, 2 * CHECKER_SIDE, 2 * CHECKER_SIDE);
  tile.fillStyle = "#d8d8d8";
  for (const at of [0, CHECKER_SIDE]) tile.fillRect(at, at, CHECKER_SIDE, CHECKER_SIDE);
  return context.createPattern(tile.canvas, "repeat") ?? "white";
}

function paintFrame(context: Context, corners: Point[], handles: Point[], { cornerSize }: SelectionStyle): void {
  traceLine(context, corners);
  context.closePath();
  // Lets the colour of a shape's own outline show.
  context.setLineDash([4, 4]);
  context.stroke();
  context.setLineDash([]);
  context.fillStyle = "#ffffffcc";
  for (const { x, y } of handles) {
    context.beginPath();
    // Smaller than the place that takes a press, which would hide too much of a small object.
    context.arc(x, y, cornerSize / 3, 0, 2 * Math.PI);
    context.fill();
    context.stroke();
  }
}

/** The picture with the crop box or the selection's handles, in pixels of the area. */
export function paintStage(context: Context, session: EditSession, painter: Painter, style: SelectionStyle): void {
  const { picture, size, selected, typedText, cropBox, menu } = session;
  const { matrix, scale } = session.viewport;
  const toScreen = (point: Point) => mapPoint(matrix, point);
  const shown = [matrix[4], matrix[5], size.width * scale, size.height * scale] as const;
  context.fillStyle = createChecker(context);
  context.fillRect(...shown);

  const opacityOf = (object: PictureObject) => {
    if (object === typedText) return 0;
    return object.kind === "mask" && menu === "mask" ? 0.6 : 1;
  };
  context.save();
  context.transform(...matrix);
  painter.paint(context, picture, opacityOf);
  context.restore();

  context.strokeStyle = ACCENT;
  context.lineWidth = 1.5;
  if (cropBox) {
    const corners = CORNERS.map((corner) => toScreen(cornerOf(cropBox, corner)));
    traceLine(context, corners);
    context.rect(...shown);
    context.fillStyle = "#00000099";
    context.fill("evenodd");
    paintFrame(context, corners, corners, style);
  } else if (selected && !typedText) {
    const handles = getHandles(session, selected, style);
    const corners = handles.corners.map(toScreen);
    traceLine(context, [handles.top, handles.turner].map(toScreen));
    context.stroke();
    paintFrame(context, corners, [...corners, toScreen(handles.turner)], style);
  }
}
