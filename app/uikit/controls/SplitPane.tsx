import { styled } from "@mui/material/styles";
import { clamp } from "es-toolkit";
import {
  Children,
  type CSSProperties,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type Ref,
  useRef,
  useState,
} from "react";
import { classNames } from "../classNames.ts";
import { keepFocus } from "./keepFocus.ts";

const Container = styled("div")({
  position: "absolute",
  inset: 0,
  display: "flex",
  overflow: "hidden",
  "&.horizontal": { flexDirection: "column" },
});

const Pane = styled("div")({
  position: "relative",
  flex: 1,
  minWidth: 0,
  minHeight: 0,
  overflow: "hidden",
  "&.horizontal": { display: "flex" },
});

const Resizer = styled("div")({
  flex: "0 0 6px",
  cursor: "col-resize",
  touchAction: "none",
  // A finger lands on what answers to a press, and else on the row beside it.
  "&:active": { cursor: "col-resize" },
  "&.horizontal": { cursor: "row-resize" },
  "&.disabled": { flexBasis: 0, pointerEvents: "none" },
});

/** Sizes are pixels: widths in a vertical split (side by side), heights in a horizontal one. */
interface SplitPaneProps {
  /** Exactly two. */
  children: ReactNode;
  split?: "vertical" | "horizontal";
  /** The pane whose size is controlled; the other takes the rest. */
  primary?: "first" | "second";
  /** Given by an owner that follows `onChange`. Without it the split keeps the dragged size itself. */
  size?: number;
  defaultSize?: number;
  minSize?: number;
  /** During a drag, 0 or less means that much less than the whole split. */
  maxSize?: number;
  allowResize?: boolean;
  onDragStarted?: () => void;
  onDragFinished?: (size: number) => void;
  onChange?: (size: number) => void;
  onResizerClick?: (event: MouseEvent) => void;
  onResizerDoubleClick?: (event: MouseEvent) => void;
  className?: string;
  paneClassName?: string;
  pane1ClassName?: string;
  pane2ClassName?: string;
  resizerClassName?: string;
  style?: CSSProperties;
  paneStyle?: CSSProperties;
  pane1Style?: CSSProperties;
  pane2Style?: CSSProperties;
  resizerStyle?: CSSProperties;
  splitPaneRef?: Ref<HTMLDivElement>;
}

/** Two panes with a strip between them to drag. Fills its positioned parent. A pane of size 0 stays mounted. */
export function SplitPane(props: SplitPaneProps) {
  const { split = "vertical", primary = "first", minSize = 50, maxSize, allowResize = true } = props;
  const [draggedSize, setDraggedSize] = useState<number>();
  const [dragging, setDragging] = useState(false);
  /** The pointer's coordinate and the pane's size when the drag began. */
  const dragStart = useRef({ coordinate: 0, size: 0 });

  const upperBound = maxSize === undefined || maxSize < 0 ? Infinity : maxSize;
  const size =
    props.size ??
    (draggedSize === undefined ? (props.defaultSize ?? minSize) : clamp(draggedSize, minSize, upperBound));
  const coordinateOf = (event: PointerEvent) => (split === "vertical" ? event.clientX : event.clientY);

  const startDrag = (event: PointerEvent) => {
    if (!allowResize || event.button !== 0) return;
    // The captured pointer keeps its cursor, and frames under it don't swallow its events.
    event.currentTarget.setPointerCapture(event.pointerId);
    // The owner's style may hold the pane below its size.
    const shown = event.currentTarget[primary === "first" ? "previousElementSibling" : "nextElementSibling"];
    const shownSize = shown?.[split === "vertical" ? "clientWidth" : "clientHeight"] ?? size;
    dragStart.current = { coordinate: coordinateOf(event), size: shownSize };
    setDragging(true);
    props.onDragStarted?.();
  };

  const drag = (event: PointerEvent) => {
    const container = event.currentTarget.parentElement;
    if (!dragging || !container) return;
    const whole = split === "vertical" ? container.clientWidth : container.clientHeight;
    const limit = maxSize !== undefined && maxSize > 0 ? maxSize : whole + (maxSize ?? 0);
    const moved = (coordinateOf(event) - dragStart.current.coordinate) * (primary === "first" ? 1 : -1);
    const next = Math.round(Math.max(minSize, Math.min(dragStart.current.size + moved, limit)));
    setDraggedSize(next);
    props.onChange?.(next);
  };

  const endDrag = () => {
    setDragging(false);
    props.onDragFinished?.(size);
  };

  const [first, second] = Children.toArray(props.children);
  const pane = (content: ReactNode, isPrimary: boolean, className: string, style: CSSProperties | undefined) => (
    <Pane
      className={classNames(className, props.paneClassName, split)}
      style={{
        ...props.paneStyle,
        ...style,
        ...(isPrimary && { flex: "none", [split === "vertical" ? "width" : "height"]: size }),
      }}
      inert={isPrimary && size === 0}
    >
      {content}
    </Pane>
  );

  return (
    <Container
      ref={props.splitPaneRef}
      className={classNames("SplitPane", props.className, split, !allowResize && "disabled")}
      style={props.style}
    >
      {pane(first, primary === "first", classNames("Pane1", props.pane1ClassName), props.pane1Style)}
      <Resizer
        role="separator"
        aria-orientation={split}
        className={classNames(
          props.resizerClassName,
          "Resizer",
          split,
          !allowResize && "disabled",
          dragging && "active",
        )}
        style={props.resizerStyle}
        onMouseDown={keepFocus}
        onPointerDown={startDrag}
        onPointerMove={drag}
        onLostPointerCapture={endDrag}
        onClick={props.onResizerClick}
        onDoubleClick={props.onResizerDoubleClick}
      />
      {pane(second, primary === "second", classNames("Pane2", props.pane2ClassName), props.pane2Style)}
    </Container>
  );
}
