import { autorun } from "mobx";
import { observer } from "mobx-react-lite";
import { type PointerEvent, useEffect, useRef, type WheelEvent } from "react";
import { localize } from "../ImageEditorLabels.ts";
import type { EditSession } from "../model/EditSession.ts";
import { chain, invert, mapPoint, translation } from "../model/geometry.ts";
import { type Gesture, type SelectionStyle, startGesture } from "../model/gestures.ts";
import { toResult } from "../model/Picture.ts";
import type { Painter } from "./Painter.ts";
import { paintStage } from "./paintStage.ts";
import { fontOf } from "./textLayout.ts";

const CURSORS: Record<string, string> = {
  crop: "crosshair",
  draw: "crosshair",
  shape: "crosshair",
  icon: "crosshair",
  text: "text",
};

/** The field that lies over a text while it is typed. */
const TextField = observer(function TextField({ session }: { session: EditSession }) {
  const object = session.typedText;
  if (!object) return null;
  const { width, height } = object;
  const toArea = [object.matrix, toResult(session.picture), session.viewport.matrix];
  const style = {
    // The caret needs room behind the last letter.
    width: width + 2,
    height,
    font: fontOf(object),
    color: object.color,
    textAlign: object.align,
    textDecoration: object.underline ? "underline" : "none",
    transform: `matrix(${chain(translation(-width / 2, -height / 2), ...toArea).join()})`,
  };
  return (
    <textarea
      autoFocus
      aria-label={localize("Text")}
      wrap="off"
      spellCheck={false}
      style={style}
      value={object.text}
      onFocus={({ target }) => target.setSelectionRange(object.text.length, object.text.length)}
      onChange={({ target }) => session.type(target.value)}
      onKeyDown={({ key, nativeEvent }) => key === "Escape" && !nativeEvent.isComposing && session.finishTyping()}
    />
  );
});

interface StageProps {
  session: EditSession;
  painter: Painter;
  selectionStyle: SelectionStyle;
  /** Of the picture. */
  name: string;
}

/** The editor's area: one canvas of the area's size, whatever the size of the picture, and the pointer on it. */
export const Stage = observer(function Stage({ session, painter, selectionStyle, name }: StageProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const gesture = useRef<Gesture>(null);
  const { viewport } = session;

  useEffect(() => {
    const canvas = canvasRef.current;
    const context = canvas?.getContext("2d");
    if (!canvas || !context) return undefined;
    const paint = () => {
      // Not only when the area's size changes: the window may have come to a screen of another scale.
      canvas.width = Math.round(canvas.clientWidth * devicePixelRatio);
      canvas.height = Math.round(canvas.clientHeight * devicePixelRatio);
      context.scale(devicePixelRatio, devicePixelRatio);
      paintStage(context, session, painter, selectionStyle);
    };
    const sizeObserver = new ResizeObserver(() => {
      session.viewport.setCanvasSize({ width: canvas.clientWidth, height: canvas.clientHeight });
      paint();
    });
    sizeObserver.observe(canvas);
    const stopPainting = autorun(paint, { scheduler: (run) => requestAnimationFrame(run) });
    return () => {
      sizeObserver.disconnect();
      stopPainting();
    };
  }, [session, painter, selectionStyle]);

  const pointOf = ({ clientX, clientY, currentTarget }: PointerEvent) => {
    const { left, top } = currentTarget.getBoundingClientRect();
    return mapPoint(invert(viewport.matrix), { x: clientX - left, y: clientY - top });
  };

  const press = (event: PointerEvent) => {
    if (event.button !== 0 || !event.isPrimary) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    gesture.current = startGesture(session, pointOf(event), selectionStyle);
  };

  const release = () => {
    gesture.current?.end();
    gesture.current = null;
  };

  const scroll = ({ deltaX, deltaY }: WheelEvent) =>
    viewport.panBy({ x: -deltaX / viewport.scale, y: -deltaY / viewport.scale });

  return (
    <div className="stage">
      <canvas
        ref={canvasRef}
        role="img"
        aria-label={`${localize("Picture")}: ${name}`}
        style={{ cursor: session.isHandOn ? "grab" : CURSORS[session.menu ?? ""] }}
        onPointerDown={press}
        onPointerMove={(event) => event.isPrimary && gesture.current?.move(pointOf(event), event.shiftKey)}
        onPointerUp={release}
        onPointerCancel={release}
        onDoubleClick={() => (session.cropBox ? session.applyCrop() : session.editSelectedText())}
        onWheel={scroll}
      />
      <TextField session={session} />
    </div>
  );
});
