import { mathjax2Svg } from "../blocks/box/math/typesetting.ts";
import type { DiagramKind } from "../drawings/drawingRequests.ts";
import { drawDiagram } from "../drawings/drawInFrame.ts";
import type { ScriptAddresses } from "./EditorOptions.ts";

/**
 * The picture that a note shows of a formula or diagram, as SVG for white paper. For exports, which have no editor open.
 * @throws with what is wrong with the source.
 */
export function drawSource(cdn: ScriptAddresses, kind: DiagramKind | "math", source: string): Promise<string> {
  const drawer = { options: { cdn, disableLazyLoading: true } };
  return kind === "math" ? mathjax2Svg(drawer, source) : drawDiagram(drawer, kind, source, "default");
}
