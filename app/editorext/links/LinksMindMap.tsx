import { styled } from "@mui/material/styles";
import { type PointerEvent, useCallback, useRef, useState } from "react";
import { useText } from "../../texts/useText.ts";
import type { MindMapChild, MindMapNode } from "../../store/references/getMindMapDataOfNote.ts";
import { useResizeObserver } from "../../uikit/controls/useResizeObserver.ts";

const ROW_PX = 26;
const COLUMN_PX = 110;
const NODE_RADIUS = 7;
/** Chinese characters take the room of two. */
const LETTER_PX = 7;

const Canvas = styled("div")(({ theme }) => ({
  // Over the panel's padding, or a small window would cut the names off.
  margin: "0 -48px",
  overflow: "hidden",
  cursor: "grab",
  // A finger scrolls the page over a map that fills a phone's window.
  touchAction: "pan-y pinch-zoom",
  userSelect: "none",
  "& svg": { position: "relative", top: "50%", left: "50%", display: "block", overflow: "visible", fontSize: 13 },
  "& text": { fill: theme.color.baseText, dominantBaseline: "central" },
  "& .node": { fill: theme.backgroundColor.rightPane, stroke: theme.color.primaryActive, strokeWidth: 1.5 },
  "& .root": { fill: theme.color.primaryActive },
  "& .edge": { fill: "none", stroke: "currentColor" },
  "& .arrow": { fill: "currentColor" },
  "& .right": { color: theme.palette.mode === "dark" ? "#cccccc" : "#333333" },
  "& .left": { color: "#888888" },
  "& [role=link]": { cursor: "pointer", outline: "none" },
  "& [role=link]:is(:hover, :focus-visible)": {
    color: theme.color.primaryActive,
    "& text, & .node": { fill: theme.color.primaryActive },
  },
}));

function shorten(label: string, roomPx: number): string {
  const chars = Array.from(label);
  let leftPx = roomPx;
  const end = chars.findIndex((char) => (leftPx -= char < "\u2e80" ? LETTER_PX : 2 * LETTER_PX) < 0);
  return end < 0 ? label : `${chars.slice(0, Math.max(end - 1, 1)).join("")}…`;
}

/** A note and its edge to the middle. The arrow points the way of the link, which is always to the right. */
function Branch({ node, y, roomPx, onOpen }: { node: MindMapChild; y: number; roomPx: number; onOpen: () => void }) {
  const text = useText();
  const label = node.label || text("editor.readonlyTitlePlaceholder");
  const isRight = node.side === "right";
  const sign = isRight ? 1 : -1;
  const [x, start, end] = [sign * COLUMN_PX, sign * NODE_RADIUS, sign * (COLUMN_PX - NODE_RADIUS)];
  const curve = `M${start} 0C${x / 2} 0 ${x / 2} ${y} ${end} ${y}`;
  return (
    <g
      role="link"
      tabIndex={0}
      aria-label={label}
      className={node.side}
      onClick={onOpen}
      onKeyDown={({ key }) => key === "Enter" && onOpen()}
    >
      <title>{label}</title>
      <path className="edge" d={curve} strokeDasharray={node.docExists ? undefined : "3 3 3"} />
      <path className="arrow" d={`M${isRight ? `${end} ${y}` : `${start} 0`}l-7 -3v6z`} />
      {isRight ? (
        <circle className="node" cx={x} cy={y} r={NODE_RADIUS} />
      ) : (
        <path className="node" d={`M${x - NODE_RADIUS} ${y}l7 -7l7 7l-7 7z`} />
      )}
      <text x={x + sign * 2 * NODE_RADIUS} y={y} textAnchor={isRight ? "start" : "end"}>
        {shorten(label, roomPx)}
      </text>
    </g>
  );
}

interface LinksMindMapProps {
  data: MindMapNode;
  height: number;
  onNodeClicked: (node: MindMapChild) => void;
}

/** A note between those that link to it and those that it links to. Dragging moves the drawing. */
export function LinksMindMap({ data, height, onNodeClicked }: LinksMindMapProps) {
  const [offset, setOffset] = useState({ x: 0, y: 0 });
  const grip = useRef<{ x: number; y: number; before: typeof offset }>(undefined);
  const canvas = useRef<HTMLDivElement>(null);
  const [roomPx, setRoomPx] = useState(2 * COLUMN_PX);
  const measure = useCallback(
    () => setRoomPx((canvas.current?.clientWidth ?? 0) / 2 - COLUMN_PX - 2 * NODE_RADIUS),
    [],
  );
  useResizeObserver({ element: canvas, callback: measure });

  const grab = ({ target, currentTarget, pointerId, clientX, clientY }: PointerEvent) => {
    if (target instanceof Element && target.closest("[role=link]")) return;
    currentTarget.setPointerCapture(pointerId);
    grip.current = { x: clientX - offset.x, y: clientY - offset.y, before: offset };
  };
  const drag = ({ clientX, clientY }: PointerEvent) => {
    if (grip.current) setOffset({ x: clientX - grip.current.x, y: clientY - grip.current.y });
  };
  const column = (side: MindMapChild["side"]) =>
    data.children
      .filter((node) => node.side === side)
      .map((node, row, { length }) => (
        <Branch
          key={node.id}
          node={node}
          y={(row - (length - 1) / 2) * ROW_PX}
          roomPx={roomPx}
          onOpen={() => onNodeClicked(node)}
        />
      ));

  return (
    <Canvas
      ref={canvas}
      className="links-map"
      style={{ height, minHeight: height }}
      onPointerDown={grab}
      onPointerMove={drag}
      onPointerCancel={() => grip.current && setOffset(grip.current.before)}
      onLostPointerCapture={() => (grip.current = undefined)}
    >
      <svg width={1} height={1} style={{ translate: `${offset.x}px ${offset.y}px` }}>
        {column("left")}
        {column("right")}
        <circle className="node root" r={NODE_RADIUS} />
        <text y={-3 * NODE_RADIUS} textAnchor="middle" fontWeight={600}>
          {shorten(data.label, 2 * (COLUMN_PX - 2 * NODE_RADIUS))}
        </text>
      </svg>
    </Canvas>
  );
}
