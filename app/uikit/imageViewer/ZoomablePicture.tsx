import IconButton from "@mui/material/IconButton";
import { styled } from "@mui/material/styles";
import { debounce } from "es-toolkit";
import { ZoomIn as EnlargeIcon, ZoomOut as ShrunkIcon } from "lucide-react";
import { type PointerEvent, type SyntheticEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import { useText } from "../../texts/useText.ts";
import { applyScale, dragBy, initialImageView, MAX_SCALE, MIN_SCALE, shownScale, stepScale } from "./imageViewState.ts";
import { WheelSteps } from "./WheelSteps.ts";

const WHEEL_SETTLE_MS = 10;
const RESIZE_SETTLE_MS = 100;

const Area = styled("div")({
  display: "flex",
  flex: 1,
  alignItems: "center",
  justifyContent: "center",
  minWidth: 0,
  overflow: "hidden",
  "& img": { flex: "none", userSelect: "none", touchAction: "none" },
});

const ZoomBar = styled("div")({
  position: "absolute",
  bottom: 40,
  left: "calc(50% - 75px)",
  display: "flex",
  alignItems: "center",
  justifyContent: "space-evenly",
  width: 150,
  height: 40,
  borderRadius: 8,
  backgroundColor: "black",
  "& output": { width: 44, textAlign: "center" },
});

/** One picture with its zoom buttons. Give each picture an element of its own: the zoom belongs to it. */
export function ZoomablePicture({ url, name }: { url: string; name: string }) {
  const text = useText();
  const area = useRef<HTMLDivElement>(null);
  const lastPointer = useRef({ x: 0, y: 0 });
  const [view, setView] = useState(initialImageView);
  const scale = shownScale(view);

  const rescale = (next: number) => {
    if (view.loaded && area.current) setView(applyScale(view, next, area.current.getBoundingClientRect()));
  };
  const zoom = (direction: 1 | -1) => rescale(stepScale(scale, direction));

  const onWheel = useEffectEvent(({ deltaY, ctrlKey }: WheelEvent) => zoom(deltaY > 0 === ctrlKey ? -1 : 1));
  const onResize = useEffectEvent(() => rescale(view.currentScale));
  useEffect(() => {
    const element = area.current;
    if (!element) return undefined;
    const listening = new AbortController();
    const { signal } = listening;
    const zoomSoon = debounce((event: WheelEvent) => onWheel(event), WHEEL_SETTLE_MS, { signal });
    const steps = new WheelSteps();
    const handleWheel = (event: WheelEvent) => {
      // With Ctrl the wheel would zoom the whole page.
      event.preventDefault();
      if (steps.isStep(event)) zoomSoon(event);
    };
    element.addEventListener("wheel", handleWheel, { signal, passive: false });
    const observer = new ResizeObserver(debounce(() => onResize(), RESIZE_SETTLE_MS, { signal }));
    observer.observe(element);
    return () => {
      listening.abort();
      observer.disconnect();
    };
  }, []);

  const handleLoad = ({ currentTarget: image }: SyntheticEvent<HTMLImageElement>) => {
    const { naturalWidth: width, naturalHeight: height } = image;
    const defaultScale = Math.max(Math.floor((image.width * 100) / width), 1);
    if (width > 0) setView({ ...initialImageView, loaded: true, width, height, defaultScale });
  };

  const startDrag = (event: PointerEvent) => {
    if (event.buttons !== 1) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    lastPointer.current = { x: event.pageX, y: event.pageY };
  };

  const drag = (event: PointerEvent) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
    const from = lastPointer.current;
    const to = { x: event.pageX, y: event.pageY };
    lastPointer.current = to;
    setView((current) => dragBy(current, to.x - from.x, to.y - from.y));
  };

  const style =
    view.currentScale === 0 && view.defaultScale === 100
      ? { maxWidth: "100%", maxHeight: "100%" }
      : {
          width: (view.width * scale) / 100,
          height: (view.height * scale) / 100,
          translate: `${view.dx}px ${view.dy}px`,
          transition: "width 100ms, height 100ms, translate 100ms",
          cursor: view.currentScale > view.defaultScale ? "grab" : undefined,
        };

  return (
    <>
      <Area ref={area}>
        <img
          src={url}
          alt={name}
          draggable={false}
          style={style}
          onLoad={handleLoad}
          onPointerDown={startDrag}
          onPointerMove={drag}
        />
      </Area>
      <ZoomBar>
        <IconButton aria-label={text("image.viewer.enlarge")} disabled={scale >= MAX_SCALE} onClick={() => zoom(1)}>
          <EnlargeIcon size={20} />
        </IconButton>
        <output>{scale}%</output>
        <IconButton aria-label={text("image.viewer.shrink")} disabled={scale <= MIN_SCALE} onClick={() => zoom(-1)}>
          <ShrunkIcon size={20} />
        </IconButton>
      </ZoomBar>
    </>
  );
}
