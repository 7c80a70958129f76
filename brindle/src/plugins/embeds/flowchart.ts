import { t } from "../../locale/i18n.ts";
import { getElementByClass } from "../../utils/dom.ts";
import { createSyntaxEmbed } from "./common-syntax-embed-block/createSyntaxEmbed.ts";
import { drawDiagram, getDrawingTheme } from "../../drawings/drawInFrame.ts";

export const flowchartEmbed = createSyntaxEmbed({
  field: "flowchartText",
  emptyTextId: "flowchart.empty",
  helpUrl: "https://flowchart.js.org/",
  editorHeight: 300,
  followsTheme: true,
  async draw({ editor, element, code, isCurrent }) {
    const svg = await drawDiagram(editor, t("flowchart.invalid"), {
      kind: "flowchart",
      code,
      theme: getDrawingTheme(editor),
    });
    if (isCurrent()) getElementByClass(element, "editor-flowchart-svg").innerHTML = svg;
  },
});
