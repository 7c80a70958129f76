import { drawDiagram } from "../../drawings/drawInFrame.ts";
import { createDiagram } from "./createDiagram.ts";

export const mermaidEmbed = createDiagram("mermaid", "https://mermaid.js.org/intro/syntax-reference.html", {
  drawPicture: (editor, code) => drawDiagram(editor, "mermaid", code, "default"),
});
