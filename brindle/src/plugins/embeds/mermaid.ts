import type { Disposer } from "../../../../base/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { t } from "../../locale/i18n.ts";
import { getCode } from "./common-syntax-embed-block/codeEditing.ts";
import { createSyntaxEmbed, storePicture } from "./common-syntax-embed-block/createSyntaxEmbed.ts";
import type { DrawingTheme } from "../../drawings/drawingRequests.ts";
import { drawDiagram, getDrawingTheme } from "../../drawings/drawInFrame.ts";

const UPLOAD_DELAY_MS = 5000;
const pendingUploads = new WeakMap<HTMLElement, Disposer>();

function drawMermaid(editor: Editor, code: string, theme: DrawingTheme): Promise<string> {
  return drawDiagram(editor, t("mermaid.invalid"), { kind: "mermaid", code, theme });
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
