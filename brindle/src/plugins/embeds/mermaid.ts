import type { Disposer } from "../../../../base/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { t } from "../../locale/i18n.ts";
import { getScriptSource } from "../../utils/packagedScripts.ts";
import { getCode } from "./common-syntax-embed-block/codeEditing.ts";
import { createSyntaxEmbed, storePicture } from "./common-syntax-embed-block/createSyntaxEmbed.ts";
import {
  DRAWING_FONT,
  type DrawingTheme,
  getDrawingTheme,
  RenderFrame,
} from "./common-syntax-embed-block/RenderFrame.ts";

const UPLOAD_DELAY_MS = 5000;
/** The renderer escapes its labels as for HTML, and then sets them as text. */
const ESCAPED_TWICE = /&amp;(lt|gt|amp|quot|nbsp|#\d+);/g;

interface Renderer {
  initialize(settings: object): void;
  render(id: string, code: string, onDrawn: (svg: string) => void): void;
}

const SETTINGS = {
  startOnLoad: false,
  securityLevel: "strict",
  // A source can change settings, but not these. Labels in HTML would not outlast the way into the note.
  secure: ["secure", "securityLevel", "startOnLoad", "maxTextSize", "htmlLabels"],
  htmlLabels: false,
  flowchart: { htmlLabels: false },
  fontFamily: DRAWING_FONT,
  sequence: { actorFontFamily: DRAWING_FONT, noteFontFamily: DRAWING_FONT, messageFontFamily: DRAWING_FONT },
  journey: { taskFontFamily: DRAWING_FONT },
  themeVariables: { fontSize: "15px" },
  themeCSS: `
    .loopText, .loopText > tspan { fill: #e5484d; }
    .edgeLabel rect { opacity: 1 !important; }
    .messageText { stroke: none !important; }
    text.journey-section { fill: #888 !important; }`,
};

const frame = new RenderFrame<{ mermaid: Renderer }>("editor-mermaid-container");
const pendingUploads = new WeakMap<HTMLElement, Disposer>();

function drawMermaid(editor: Editor, code: string, theme: DrawingTheme): Promise<string> {
  const scripts = [getScriptSource(editor.options.cdn, "mermaid")];
  return frame.draw(scripts, t("mermaid.invalid"), ({ mermaid }, holder) => {
    mermaid.initialize({ ...structuredClone(SETTINGS), theme });
    mermaid.render("diagram", code, (svg) => (holder.innerHTML = svg.replace(ESCAPED_TWICE, "&$1;")));
  });
}

/** For readers without a renderer, such as an exported file. Their paper is white whatever the theme is here. */
async function uploadPicture(editor: Editor, element: HTMLElement): Promise<void> {
  pendingUploads.get(element)?.();
  if (!pendingUploads.delete(element)) return;
  const code = getCode(element);
  // What is wrong with the source shows in the note.
  const svg = code.trim() && (await drawMermaid(editor, code, "default").catch(() => ""));
  if (svg) await storePicture(editor, element, code, new File([svg], "res.svg", { type: "image/svg+xml" }));
}

export const mermaidEmbed = createSyntaxEmbed({
  field: "mermaidText",
  emptyTextId: "mermaid.empty",
  helpUrl: "https://mermaid.js.org/intro/syntax-reference.html",
  editorHeight: 300,
  hasPicture: true,
  followsTheme: true,
  async draw({ editor, element, code, isCurrent }) {
    const svg = await drawMermaid(editor, code, getDrawingTheme(editor));
    if (isCurrent()) element.innerHTML = svg;
  },
  onEdited(editor, element) {
    pendingUploads.get(element)?.();
    pendingUploads.set(
      element,
      editor.later(() => uploadPicture(editor, element), UPLOAD_DELAY_MS),
    );
  },
  onEditEnded: (editor, element) => void uploadPicture(editor, element),
});
