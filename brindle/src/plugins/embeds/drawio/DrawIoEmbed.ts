import { toDrawableAddress } from "../../../../../base/index.ts";
import type { EmbedData } from "../../../../../commons/index.ts";
import { isBlockRemoved } from "../../../blocks/blockKinds.ts";
import { asText } from "../../../blocks/box/storedFields.ts";
import { getParentContainer } from "../../../blocks/container/navigation.ts";
import type { EmbedClass } from "../../../blocks/EmbedClass.ts";
import { getMenuInsertIndex } from "../../../blocks/TextBlock.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { getCurrentCommandBlock, getEditor } from "../../../editor/registry.ts";
import { t } from "../../../locale/i18n.ts";
import { Icons } from "../../../utils/icons.ts";
import { BLOCK_MENU_ORDER } from "../../../utils/menuOrders.ts";
import { updateDraftMark } from "./drafts.ts";
import { editDiagram, hasDiagramEditor } from "./editDiagram.ts";
import { renderDiagramXml } from "./renderDiagramXml.ts";
import { isSavingDiagram } from "./saveDiagramSvg.ts";

/** For each field of the data, its key in the element's `dataset`. */
const FIELDS = Object.entries({ src: "src", xmlSvg: "xmlsvg", xml: "mxfile" });

const latestImages = new WeakMap<HTMLElement, HTMLImageElement>();

/** Always as a picture, never as markup: the diagram comes from anybody. */
async function getPictureAddress(editor: Editor, { src, xmlsvg, mxfile }: DOMStringMap): Promise<string> {
  if (src) return editor.buildResourceUrl(src);
  const svg = xmlsvg || (mxfile && (await renderDiagramXml(mxfile)));
  return svg ? toDrawableAddress(`data:image/svg+xml,${encodeURIComponent(svg)}`) : "";
}

/** The last picture stays until the next has loaded, so the note does not jump. */
async function renderDiagram(editor: Editor, element: HTMLElement): Promise<void> {
  const image = Object.assign(new Image(), { alt: t("blocks.uml") });
  latestImages.set(element, image);
  element.classList.add("loading");
  // A file that is not in the format shows as an empty diagram.
  const address = await getPictureAddress(editor, element.dataset).catch(() => "");
  if (address) {
    await new Promise((resolve) => {
      for (const outcome of ["load", "error"]) image.addEventListener(outcome, resolve);
      image.src = address;
    });
  }
  if (latestImages.get(element) !== image) return;
  const isEmpty = !address || (image.naturalWidth === 1 && image.naturalHeight === 1);
  element.classList.remove("loading");
  element.classList.toggle("editor-empty-drawio", isEmpty);
  element.replaceChildren(...(isEmpty ? [] : [image]));
}

function show(editor: Editor, element: HTMLElement, data: EmbedData, blockId: string): void {
  for (const [field, key] of FIELDS) {
    if (typeof data[field] === "string") element.dataset[key] = asText(data[field]);
    else delete element.dataset[key];
  }
  void renderDiagram(editor, element);
  if (!editor.isChildEditor() && !isSavingDiagram(blockId)) void updateDraftMark(editor, blockId);
}

function insertDiagramFromMenu(editor: Editor): void {
  const target = getCurrentCommandBlock();
  if (!isBlockRemoved(target)) editor.insertDrawIO(getParentContainer(target), getMenuInsertIndex(target), "");
}

/** A diagram that is drawn by hand in an outside editor, and stored as a picture with the diagram inside it. */
export const DrawIoEmbed: EmbedClass = {
  createElement(editor, _container, data, { id }) {
    const element = Object.assign(document.createElement("div"), { className: "editor-drawio-content" });
    element.setAttribute("date-empty-drawio-content", t("drawio.empty"));
    show(editor, element, data, id);
    return element;
  },
  updateData: (editor, element, data, { id }) => show(editor, element, data, id),
  saveData: (_editor, { dataset }) =>
    Object.fromEntries(FIELDS.filter(([, key]) => key in dataset).map(([field, key]) => [field, dataset[key]])),
  getAbstract: () => `[${t("blocks.uml")}]`,
  getEmbedOptions(editor) {
    const look = { text: t("blocks.uml"), icon: Icons.graphIcon, order: BLOCK_MENU_ORDER.uml };
    return { menuItems: hasDiagramEditor(editor) ? [{ id: "uml", ...look, onClick: insertDiagramFromMenu }] : [] };
  },
  getToolbarOptions: (block) =>
    getEditor(block).isBlockWritable(block)
      ? [{ id: "edit", text: t("common.edit"), icon: Icons.editIcon, onClick: () => editDiagram(block) }]
      : [],
  notify(block, _element, command, data) {
    if (command === "edit") editDiagram(block, data === "new");
    else if (command !== "select") console.log(`unknown notify command: ${command}, ${JSON.stringify(data)}`);
  },
};
