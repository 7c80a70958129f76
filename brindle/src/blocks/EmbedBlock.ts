import { assert, type EmbedData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { getEditor } from "../editor/registry.ts";
import type { BlockMenuItem, CommandItem } from "../interface/CommandItem.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { BLOCK_TYPE, EMBED_TYPE } from "../interface/enums.ts";
import type { BlockData } from "../text/BlockData.ts";
import { addClass, createElement, hasClass } from "../utils/dom.ts";
import type { BlockClass, ToolbarPlace } from "./BlockClass.ts";
import { getBlockContent } from "./blockElement.ts";
import { nodeInBlockTools } from "./blockKinds.ts";
import { getBlockByIndex } from "./container/navigation.ts";
import { markSelectedEmbed } from "./embedSelection.ts";
import type { SelectionDetail } from "./selection/SelectionDetail.ts";
import * as Embed from "./Embed.ts";

export function getEmbedContainer(block: HTMLElement): HTMLElement {
  const content = getBlockContent(block);
  assert(hasClass(content, EDITOR_CLASS.EMBED_CONTAINER), "not an embed block");
  return content;
}

/** The caret stands before (0) or after (1) a block without text. */
export function getCaretPos(_block: HTMLElement, _node: Node, offset: number): number {
  return offset === 0 ? 0 : 1;
}

export function createRange(block: HTMLElement, offset: number): Range {
  assert(offset >= -1 && offset <= 1, `no offset ${offset} in a block without text`);
  const range = new Range();
  range.setStart(getBlockContent(block), Math.abs(offset));
  return range;
}

export function getToolbarOptions(
  block: HTMLElement,
  _detail: SelectionDetail,
  place: ToolbarPlace,
): CommandItem[] | null {
  return place === "fixed" ? null : (pluginOf(block).getToolbarOptions?.(block) ?? null);
}

const { getBlockEmbedClass: pluginOf, getChildEmbed: elementOf } = Embed;

function save(block: HTMLElement, saveEmbed: typeof Embed.saveData): BlockData {
  const element = elementOf(block);
  const embedData = saveEmbed(getEditor(block), element);
  return { id: block.id, type: BLOCK_TYPE.EMBED, embedType: Embed.getEmbedType(element), embedData };
}

function wrapMenuItem(orgItem: BlockMenuItem, embedType: string): BlockMenuItem {
  const onClick = (editor: Editor) =>
    orgItem.onClick ? orgItem.onClick(editor, orgItem) : console.log("unknown how to insert an embed block", embedType);
  return { ...orgItem, data: { embedType, orgItem }, onClick };
}

/** Hosts the element of an embed plug-in and passes the block's events on to it. */
export const embedBlock: BlockClass = {
  getBlockOptions: () => ({ textBlock: false }),
  getBlockMenuItems: (editor) =>
    Array.from(Embed.getAllEmbedMenuItems(editor), ([item, type]) => wrapMenuItem(item, type)),
  getBlockAutoSuggestItems: (editor) =>
    Array.from(Embed.getAllEmbedAutoSuggestItems(editor).values(), (item) => ({ ...item })),

  createBlockTemplateData(editor, { embedType, embedData }) {
    assert(embedType, "no embed type");
    const align = embedType === EMBED_TYPE.IMAGE ? editor.options.imageDefaultAlign : undefined;
    return { embedType, embedData: embedData ?? {}, ...(align && { align }) };
  },

  createBlockContent(editor, id, data) {
    const { embedType, embedData } = data;
    assert(typeof embedType === "string" && isEmbedData(embedData), "no embed type or no embed data");
    // The container inherits its editability, so it follows the editor's read-only switch and the block's lock.
    const container = createElement("div", [EDITOR_CLASS.EMBED_CONTAINER, `embed-container-${embedType}`]);
    addClass(
      container.appendChild(Embed.createEmbed(editor, container, embedType, embedData, data)),
      EDITOR_CLASS.EMBED,
    );
    if ("uploadId" in embedData) editor.noticePlaceholder(id);
    return container;
  },

  updateBlockData(block, data) {
    if (isEmbedData(data.embedData))
      pluginOf(block).updateData(getEditor(block), elementOf(block), data.embedData, data);
  },

  saveData: (block) => save(block, Embed.saveData),
  saveSelectionData: (block) => save(block, Embed.saveSelectionData),
  clearSelection: (block) => Embed.clearSelection(getEditor(block), elementOf(block)),
  getCaretPos,
  createRange,
  getToolbarOptions,
  handleSelectionChanged: markSelectedEmbed,
  handleKeydownEvent: (block, detail, event) => pluginOf(block).handleKeydownEvent?.(block, detail, event) ?? false,
  notify: (block, command, data) => pluginOf(block).notify?.(block, elementOf(block), command, data),
  getAbstract: (block) => pluginOf(block).getAbstract?.(block, elementOf(block)) ?? "",
  getContextMenuData: (block, detail, target) =>
    pluginOf(block).getContextMenuData?.(block, elementOf(block), detail, target) ?? [],
  removeComment: (block, commentId) => pluginOf(block).removeComment?.(block, elementOf(block), commentId),
  handleBlockInserted: (block, options) => pluginOf(block).handleEmbedInserted?.(block, elementOf(block), options),
  handleBlockDeleted: (container, index) => Embed.deleteEmbed(getBlockByIndex(container, index)),
  handleBlockMouseDown: (block, event) =>
    pluginOf(block).handleEmbedMouseDown?.(block, elementOf(block), event) ?? false,
  handleBlockMouseEnter: (block, event) => pluginOf(block).handleEmbedMouseEnter?.(block, elementOf(block), event),
  handleBlockMouseLeave: (block, event) => pluginOf(block).handleEmbedMouseLeave?.(block, elementOf(block), event),

  handleBlockClicked(block, event) {
    if (event.target instanceof Node && nodeInBlockTools(event.target)) return false;
    if (!pluginOf(block).handleEmbedClicked?.(block, elementOf(block), event))
      getEditor(block).selectBlock(block, 0, 0);
    return true;
  },

  toMarkdown(doc, key, index, data, options) {
    if (!isEmbedData(data.embedData)) return undefined;
    return Embed.getEmbedClassByType(String(data.embedType))?.toMarkdown?.(
      doc,
      key,
      index,
      data,
      data.embedData,
      options,
    );
  },

  toStandardDoc: async (editor, appId, docId, data) =>
    Embed.getEmbedClassByType(String(data.embedType))?.toStandardDoc?.(editor, appId, docId, data),
};

function isEmbedData(value: unknown): value is EmbedData {
  return typeof value === "object" && value !== null;
}
