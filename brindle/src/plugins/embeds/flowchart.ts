import { t } from "../../locale/i18n.ts";
import { getElementByClass } from "../../utils/dom.ts";
import { getFlowchartSources } from "../../utils/packagedScripts.ts";
import { createSyntaxEmbed } from "./common-syntax-embed-block/createSyntaxEmbed.ts";
import { DRAWING_FONT, getDrawingTheme, RenderFrame } from "./common-syntax-embed-block/RenderFrame.ts";

interface Renderer {
  parse(code: string): { drawSVG(holder: HTMLElement, looks: object): void };
}

const COLORS = {
  default: { "font-color": "#07142a", "line-color": "#505f79", "element-color": "#505f79", fill: "#ffffff" },
  dark: { "font-color": "#f0f0f0", "line-color": "#b9bfc8", "element-color": "#b9bfc8", fill: "#333333" },
};

const frame = new RenderFrame<{ flowchart: Renderer }>("editor-flowchart-container");

export const flowchartEmbed = createSyntaxEmbed({
  field: "flowchartText",
  emptyTextId: "flowchart.empty",
  helpUrl: "https://flowchart.js.org/",
  editorHeight: 300,
  followsTheme: true,
  async draw({ editor, element, code, isCurrent }) {
    const looks = {
      ...COLORS[getDrawingTheme(editor)],
      "line-width": 2,
      "arrow-end": "block-wide-long",
      "font-family": DRAWING_FONT,
    };
    const svg = await frame.draw(getFlowchartSources(editor.options.cdn), t("flowchart.invalid"), (page, holder) =>
      page.flowchart.parse(code).drawSVG(holder, looks),
    );
    if (isCurrent()) getElementByClass(element, "editor-flowchart-svg").innerHTML = svg;
  },
});
