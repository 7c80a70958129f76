import type { EmbedClass } from "../../blocks/EmbedClass.ts";
import type { DiagramKind } from "../../drawings/drawingRequests.ts";
import { drawDiagram, getDrawingTheme } from "../../drawings/drawInFrame.ts";
import { getElementByClass } from "../../utils/dom.ts";
import { createSyntaxEmbed, type SyntaxKind } from "./common-syntax-embed-block/createSyntaxEmbed.ts";

/** A wide one is made smaller only as long as it can be read. Only Chromium's style sheets can read its width. */
export function keepReadable(drawing: SVGSVGElement | HTMLImageElement | null): void {
  drawing?.style.setProperty("--readable-width", `${Number(drawing.getAttribute("width")) / 2}px`);
}

/** A diagram in the colours of the editor's theme, unless its kind says otherwise. */
export function createDiagram(kind: DiagramKind, helpUrl: string, differences?: Partial<SyntaxKind>): EmbedClass {
  return createSyntaxEmbed({
    field: `${kind}Text`,
    emptyTextId: `${kind}.empty`,
    helpUrl,
    editorHeight: 300,
    followsTheme: true,
    async draw({ editor, element, code, isCurrent }) {
      const svg = await drawDiagram(editor, kind, code, getDrawingTheme(editor), isCurrent);
      if (!isCurrent()) return;
      const holder = kind === "mermaid" ? element : getElementByClass(element, `editor-${kind}-svg`);
      holder.innerHTML = svg;
      keepReadable(holder.querySelector("svg"));
    },
    ...differences,
  });
}
