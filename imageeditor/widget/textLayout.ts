// A text is set alike on the canvas and in the field in which it is typed, so that it does not jump between them.
import type { MeasureText } from "../model/EditSession.ts";
import type { Styles, TextObject } from "../model/PictureObject.ts";

const LINE_HEIGHT = 1.25;

let ruler: CanvasRenderingContext2D | null = null;

export function fontOf({ italic, bold, fontSize }: Styles["text"]): string {
  return `${italic ? "italic " : ""}${bold ? "bold " : ""}${fontSize}px/${LINE_HEIGHT} system-ui, sans-serif`;
}

export const measureText: MeasureText = (content) => {
  ruler ??= document.createElement("canvas").getContext("2d");
  if (ruler) ruler.font = fontOf(content);
  const widths = content.text.split("\n").map((line) => ruler?.measureText(line).width ?? 0);
  return { width: Math.max(...widths, content.fontSize / 2), height: widths.length * content.fontSize * LINE_HEIGHT };
};

export function paintText(context: CanvasRenderingContext2D, object: TextObject): void {
  const { fontSize, width, height } = object;
  context.font = fontOf(object);
  context.fillStyle = object.color;
  for (const [index, line] of object.text.split("\n").entries()) {
    const metrics = context.measureText(line);
    const left = -width / 2 + (width - metrics.width) * { left: 0, center: 0.5, right: 1 }[object.align];
    const middle = -height / 2 + (index + 0.5) * fontSize * LINE_HEIGHT;
    const baseline = middle + (metrics.fontBoundingBoxAscent - metrics.fontBoundingBoxDescent) / 2;
    context.fillText(line, left, baseline);
    if (object.underline) context.fillRect(left, baseline + fontSize / 10, metrics.width, fontSize / 15);
  }
}
