import { createDiagram } from "./createDiagram.ts";

export const flowchartEmbed = createDiagram("flowchart", "https://flowchart.js.org/");
