import type { EmbedData } from "../../../../commons/index.ts";
import { createCard } from "../../blocks/createCard.ts";
import type { EmbedClass } from "../../blocks/EmbedClass.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { isReservedMediaSrc } from "../../interface/enums.ts";
import { getIcon } from "../../utils/icons.ts";

export interface CardKind {
  /** Name in the icon table. */
  icon: string;
  getTitle: (editor: Editor) => string;
  /** Fields of the embed data; the first that holds a text shows below the title. */
  detailFields?: string[];
  /** The word that stands for the embed in an abstract. Without one it adds nothing there. */
  getAbstractWord?: (editor: Editor) => string;
}

/** A field may hold a whole picture as a data address. */
const MAX_DETAIL_LENGTH = 500;

/** A plug-in that shows a plain card and keeps its data exactly as stored. */
export function createCardEmbed({ icon, getTitle, detailFields = [], getAbstractWord }: CardKind): EmbedClass {
  const dataByElement = new WeakMap<HTMLElement, EmbedData>();

  const updateData = (editor: Editor, element: HTMLElement, data: EmbedData) => {
    dataByElement.set(element, structuredClone(data));
    const texts = detailFields.map((field) => data[field]).filter((value) => typeof value === "string");
    const detail = texts.find((text) => text && !isReservedMediaSrc(text)) ?? "";
    element.replaceChildren(createCard(getIcon(icon), getTitle(editor), detail.slice(0, MAX_DETAIL_LENGTH)));
  };

  return {
    createElement(editor, _container, data) {
      const element = document.createElement("div");
      updateData(editor, element, data);
      return element;
    },
    updateData,
    saveData: (_editor, element) => structuredClone(dataByElement.get(element) ?? {}),
    getAbstract: (block) => (getAbstractWord ? `[${getAbstractWord(getEditor(block))}]` : ""),
  };
}
