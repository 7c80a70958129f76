// What a page asks of the frame that draws for it.
import type { ScriptSource } from "../utils/packagedScripts.ts";

export type DrawingTheme = "dark" | "default";

/** Drawings are measured and shown in a font that the frame and a picture file have too. */
export const DRAWING_FONT = "system-ui, sans-serif";

export type DiagramKind = "mermaid" | "flowchart" | "plantuml";

/** Each kind has its renderer, whose scripts are loaded on first use. */
export type DrawingRequest =
  | { kind: DiagramKind; code: string; theme: DrawingTheme }
  | { kind: "formula"; code: string }
  | { kind: "chart"; configuration: unknown; width: number; height: number };

/** The frame can't load anything itself, but checks the digest: that would hold up the page. */
export interface PassedScript extends ScriptSource {
  code?: Blob;
}

export interface FrameRequest {
  scripts: PassedScript[];
  request: DrawingRequest;
}

/** Comes before the answer, when the scripts are there and the drawing begins. */
export const BEGIN_MESSAGE = "drawingBegins";

/** The markup of a diagram or formula, or the time that a chart took, or the renderer's word on what is wrong. */
export type DrawingAnswer = { svg: string } | { durationMs: number } | { failure: string };
