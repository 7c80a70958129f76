import { assert, type EmbedData } from "../../../../../commons/index.ts";
import { isBlockHover } from "../../../blocks/blockElement.ts";
import { getParentBlock } from "../../../blocks/container/navigation.ts";
import type { EmbedClass } from "../../../blocks/EmbedClass.ts";
import { openAddress } from "../../../blocks/link/linkAddress.ts";
import { handleBlockDataChanged } from "../../../blocks/updateBlock.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getEditor } from "../../../editor/registry.ts";
import { t } from "../../../locale/i18n.ts";
import { Icons } from "../../../utils/icons.ts";
import { ATTRIBUTE_DATA_CODE, getCode, isEditingCode, startEditCode } from "./codeEditing.ts";
import { type DrawPicture, uploadPicture, uploadPictureLater } from "./storedPictures.ts";

export interface Drawing {
  editor: Editor;
  element: HTMLElement;
  /** Never blank. */
  code: string;
  blockId: string;
  /** False once another drawing of the element has begun; its outcome is then of no use. */
  isCurrent: () => boolean;
}

/** What sets one kind of embed that is drawn from a source text apart from the others. */
export interface SyntaxKind {
  /** The field of the embed data that holds the source. */
  field: string;
  emptyTextId: string;
  helpUrl: string;
  editorHeight: number;
  /** The source is stored without the white space around it. */
  trims?: boolean;
  /** The data also names a stored picture, in `src`. This one is stored after an edit. */
  drawPicture?: DrawPicture;
  /** The drawing has the colours of the editor's theme in it. */
  followsTheme?: boolean;
  /** Fills the element. The message of what it throws shows in place of the drawing. */
  draw: (drawing: Drawing) => Promise<void>;
}

const INVALID_CLASS = "editor-invalid-code";
const latestDrawings = new WeakMap<HTMLElement, symbol>();

async function render(kind: SyntaxKind, editor: Editor, element: HTMLElement, blockId: string): Promise<void> {
  const token = Symbol();
  latestDrawings.set(element, token);
  const isCurrent = () => latestDrawings.get(element) === token && editor.isValid();
  const code = getCode(element);
  const isEmpty = !code.trim();
  let problem: string | undefined;

  element.classList.toggle("empty-embed", isEmpty);
  element.classList.toggle("loading", !isEmpty);
  if (isEmpty) {
    element.dataset.emptyText = t(kind.emptyTextId);
    element.replaceChildren();
  } else {
    await kind.draw({ editor, element, code, blockId, isCurrent }).catch((error: unknown) => {
      problem = error instanceof Error ? error.message : String(error);
    });
    if (!isCurrent()) return;
  }
  element.classList.remove("loading");
  element.classList.toggle(INVALID_CLASS, problem !== undefined);
  if (problem === undefined) delete element.dataset.invalidText;
  else element.dataset.invalidText = problem;
}

function edit(kind: SyntaxKind, block: HTMLElement, isNew = false): void {
  const editor = getEditor(block);
  const { drawPicture } = kind;
  const store = (element: HTMLElement) => {
    // Kept beside the new source, the old picture would stay for good should no new one come.
    delete element.dataset.src;
    if (drawPicture) uploadPictureLater(editor, element, drawPicture);
    handleBlockDataChanged(getParentBlock(element) ?? block);
    void render(kind, editor, element, block.id);
  };
  startEditCode(block, store, (element) => drawPicture && void uploadPicture(editor, element, drawPicture), isNew);
}

export function createSyntaxEmbed(kind: SyntaxKind): EmbedClass {
  const redrawAll = (editor: Editor) => {
    for (const element of editor.rootContainer().querySelectorAll<HTMLElement>(`[${ATTRIBUTE_DATA_CODE}]`)) {
      if (ownElements.has(element)) void render(kind, editor, element, getParentBlock(element)?.id ?? "");
    }
  };
  const ownElements = new WeakSet<HTMLElement>();

  const show = (editor: Editor, element: HTMLElement, data: EmbedData, blockId: string) => {
    const code = data[kind.field];
    assert(typeof code === "string", `${kind.field} is no text`);
    const src = kind.drawPicture && typeof data.src === "string" ? data.src : undefined;
    const isShown = element.getAttribute(ATTRIBUTE_DATA_CODE) === code && element.dataset.src === src;
    if (isShown) return;
    element.setAttribute(ATTRIBUTE_DATA_CODE, code);
    if (src === undefined) delete element.dataset.src;
    else element.dataset.src = src;
    void render(kind, editor, element, blockId);
  };

  return {
    createElement(editor, _container, embedData, { id }) {
      const element = document.createElement("div");
      show(editor, element, embedData, id);
      if (kind.followsTheme) {
        ownElements.add(element);
        editor.events.off("themeModeChange", redrawAll);
        editor.events.on("themeModeChange", redrawAll);
      }
      return element;
    },
    updateData: (editor, element, embedData, { id }) => show(editor, element, embedData, id),
    saveData(_editor, element) {
      const code = getCode(element);
      const { src } = element.dataset;
      return { [kind.field]: kind.trims ? code.trim() : code, ...(src !== undefined && { src }) };
    },
    getEmbedOptions: () => ({ menuItems: [], editorHeight: kind.editorHeight }),
    getToolbarOptions(block) {
      if (!isBlockHover(block) || isEditingCode(block) || !getEditor(block).isBlockWritable(block)) return null;
      return [
        { id: "edit", text: t("common.edit"), icon: Icons.editIcon, data: block, onClick: () => edit(kind, block) },
        { id: "help", text: t("common.help"), icon: Icons.helpIcon, onClick: () => openAddress(kind.helpUrl) },
      ];
    },
    notify(block, _element, command, data) {
      if (command === "edit") edit(kind, block, data === "new");
    },
  };
}
