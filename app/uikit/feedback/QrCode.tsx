import { type RefObject, useEffect, useRef } from "react";
import { encode } from "uqr";

/** The white margin that scanners need, in modules. */
const QUIET_ZONE = 2;

interface QrCodeProps {
  text: string;
  /** In CSS pixels. */
  size: number;
  /** Its spoken name. */
  label: string;
  id?: string;
  ref?: RefObject<HTMLCanvasElement | null>;
}

/** Black on white in every theme. */
export function QrCode({ text, size, label, id, ref }: QrCodeProps) {
  const own = useRef<HTMLCanvasElement>(null);
  const canvas = ref ?? own;

  useEffect(() => {
    const context = canvas.current?.getContext("2d");
    if (!context) return;
    const { data } = encode(text, { border: QUIET_ZONE });
    const modulePx = Math.ceil((size * 2) / data.length);
    const sidePx = modulePx * data.length;
    Object.assign(context.canvas, { width: sidePx, height: sidePx });
    context.fillStyle = "white";
    context.fillRect(0, 0, sidePx, sidePx);
    context.fillStyle = "black";
    for (const [y, row] of data.entries()) {
      for (const [x, isDark] of row.entries()) {
        if (isDark) context.fillRect(x * modulePx, y * modulePx, modulePx, modulePx);
      }
    }
  }, [canvas, text, size]);

  return <canvas ref={canvas} id={id} role="img" aria-label={label} style={{ width: size, height: size }} />;
}
