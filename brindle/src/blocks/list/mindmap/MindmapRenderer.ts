import { clamp } from "es-toolkit";
import { Owner } from "../../../../../base/index.ts";
import { createElement } from "../../../utils/dom.ts";
import { COLUMN_GAP_PX, layoutMindmap, type Point, type SizedNode } from "./layoutMindmap.ts";
import type { MindmapNode } from "./mindmapTree.ts";

const BRANCH_COLORS = ["#448aff", "#f08c2e", "#2fa86b", "#d8578a", "#8f6be0", "#19a7b8", "#c9a100"];
const MAX_LABEL_WIDTH_PX = 200;
const MARGIN_PX = 36;
const MAX_FITTED_SCALE = 1.5;
const MIN_SCALE = 0.02;
const MAX_SCALE = 6;
const WHEEL_PX_PER_DOUBLING = 300;

interface DrawnNode extends SizedNode {
  frame: SVGForeignObjectElement;
  label: HTMLElement;
  color: string;
  children: DrawnNode[];
}

function createSvg<Tag extends keyof SVGElementTagNameMap>(tag: Tag, parent: Element): SVGElementTagNameMap[Tag] {
  return parent.appendChild(document.createElementNS("http://www.w3.org/2000/svg", tag));
}

function setAttributes(element: Element, attributes: Record<string, string | number>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
}

/** Draws a tree of plain labels. Dragging moves the drawing; the wheel with Ctrl, or a pinch, scales it. */
export class MindmapRenderer extends Owner {
  private readonly svg: SVGSVGElement;
  private readonly drawing: SVGGElement;
  private tree: MindmapNode | null = null;
  private size = { width: 0, height: 0 };
  private view = { x: 0, y: 0, scale: 1 };
  /** Once the user has moved the drawing, edits of others leave it where it is. */
  private isMoved = false;

  constructor(parent: HTMLElement) {
    super();
    this.svg = createSvg("svg", parent);
    this.svg.classList.add("editor-mindmap-svg");
    this.drawing = createSvg("g", this.svg);
    this.own(() => this.svg.remove());
    // Also the moment at which a map in a hidden tab can first be measured.
    const observer = new ResizeObserver(() => this.draw());
    observer.observe(this.svg);
    this.own(() => observer.disconnect());

    let { view, isMoved } = this;
    this.svg.addEventListener("pointerdown", ({ pointerId }) => {
      this.svg.setPointerCapture(pointerId);
      ({ view, isMoved } = this);
    });
    this.svg.addEventListener("pointermove", ({ pointerId, movementX, movementY }) => {
      const { x, y, scale } = this.view;
      if (this.svg.hasPointerCapture(pointerId)) this.showView(x + movementX, y + movementY, scale, true);
    });
    // A finger that turns out to scroll the note has moved the drawing a little.
    this.svg.addEventListener("pointercancel", () => this.showView(view.x, view.y, view.scale, isMoved));
    this.svg.addEventListener("wheel", (event) => this.zoom(event), { passive: false });
  }

  setData(tree: MindmapNode): void {
    if (JSON.stringify(tree) === JSON.stringify(this.tree)) return;
    this.tree = tree;
    this.draw();
  }

  fit(): void {
    const { clientWidth, clientHeight } = this.svg;
    const { width, height } = this.size;
    const fitting = Math.min((clientWidth - 2 * MARGIN_PX) / width, (clientHeight - 2 * MARGIN_PX) / height);
    const scale = clamp(fitting, MIN_SCALE, MAX_FITTED_SCALE);
    this.showView((clientWidth - width * scale) / 2, (clientHeight - height * scale) / 2, scale, false);
  }

  private draw(): void {
    if (!this.tree) return;
    this.drawing.replaceChildren();
    const nodes: DrawnNode[] = [];
    const root = this.addLabels(this.tree, "#8a94a6", nodes);
    // All are measured before any is placed: one layout of the page, not one for each.
    for (const node of nodes)
      Object.assign(node, { width: node.label.offsetWidth + 1, height: node.label.offsetHeight });
    const { corners, ...size } = layoutMindmap(root);
    const footOf = (node: DrawnNode): Point => {
      const { x = 0, y = 0 } = corners.get(node) ?? {};
      return { x, y: y + node.height };
    };
    for (const node of nodes) {
      const { x, y } = footOf(node);
      setAttributes(node.frame, { x, y: y - node.height, width: node.width, height: node.height });
      this.addLine(`M${x} ${y}h${node.width}`, node.color);
      for (const child of node.children) {
        const end = footOf(child);
        const middle = end.x - COLUMN_GAP_PX / 2;
        this.addLine(`M${x + node.width} ${y}C${middle} ${y} ${middle} ${end.y} ${end.x} ${end.y}`, child.color);
      }
    }
    this.size = size;
    if (!this.isMoved) this.fit();
  }

  /** Each branch of the root has a colour of its own. */
  private addLabels({ label: text, children }: MindmapNode, color: string, nodes: DrawnNode[]): DrawnNode {
    const frame = createSvg("foreignObject", this.drawing);
    setAttributes(frame, { width: MAX_LABEL_WIDTH_PX, height: 1 });
    const label = createElement("div", ["editor-mindmap-node"], frame, text);
    const node: DrawnNode = { frame, label, color, width: 0, height: 0, children: [] };
    const isRoot = nodes.push(node) === 1;
    node.children = children.map((child, index) =>
      this.addLabels(child, (isRoot && BRANCH_COLORS[index % BRANCH_COLORS.length]) || color, nodes),
    );
    return node;
  }

  private addLine(path: string, color: string): void {
    setAttributes(createSvg("path", this.drawing), { d: path, stroke: color, fill: "none", "stroke-width": 1.5 });
  }

  /** The plain wheel goes on scrolling the note. */
  private zoom(event: WheelEvent): void {
    if (!event.ctrlKey && !event.metaKey && !document.fullscreenElement?.contains(this.svg)) return;
    event.preventDefault();
    const { left, top } = this.svg.getBoundingClientRect();
    const [pointerX, pointerY] = [event.clientX - left, event.clientY - top];
    const { x, y, scale } = this.view;
    const next = clamp(scale * 2 ** (-event.deltaY / WHEEL_PX_PER_DOUBLING), MIN_SCALE, MAX_SCALE);
    this.showView(pointerX - ((pointerX - x) * next) / scale, pointerY - ((pointerY - y) * next) / scale, next, true);
  }

  private showView(x: number, y: number, scale: number, isMoved: boolean): void {
    this.view = { x, y, scale };
    this.isMoved = isMoved;
    this.drawing.setAttribute("transform", `translate(${x} ${y}) scale(${scale})`);
  }
}
