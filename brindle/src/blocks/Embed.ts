// The registry of embed plug-ins, and the queries on embed elements.
import { assert, type EmbedData } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import type { BlockMenuItem } from "../interface/CommandItem.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { BLOCK_ATTR, NODE_TYPE } from "../interface/enums.ts";
import type { QuickInsertMenuItem } from "../interface/QuickInsertMenuItem.ts";
import type { BlockData } from "../text/BlockData.ts";
import { getClosestElement } from "../utils/dom.ts";
import type { ArrowMove, EmbedClass } from "./EmbedClass.ts";
import { PLACEHOLDER_EMBED_TYPE, placeholderEmbed } from "./placeholder.ts";

const EMBED_SELECTOR = `.${EDITOR_CLASS.EMBED}`;

/**
 * Shared by all editors on the page. A Map keeps the order of first registration, and replacing a
 * plug-in does not move its entry, so menus built from it keep their order.
 */
const plugins = new Map<string, EmbedClass>();

/** Registering a type again replaces its plug-in, for blocks already shown too. */
export function registerEmbed(type: string, plugin: EmbedClass): void {
  plugins.set(type, plugin);
}

/**
 * For callers that can do without a plug-in; requireEmbedClass throws instead.
 */
export function getEmbedClassByType(type: string): EmbedClass | undefined {
  return plugins.get(type);
}

export function requireEmbedClass(type: string): EmbedClass {
  // The placeholder is resolved apart from the registry, so it works without registration and does
  // not turn up in the list of types or in the menus.
  const plugin = type === PLACEHOLDER_EMBED_TYPE ? placeholderEmbed : plugins.get(type);
  assert(plugin, `unknown embed type, ${type}`);
  return plugin;
}

/**
 * The plug-in is found through the type attribute at every call and not kept on the element, so an
 * element without that attribute fails here.
 */
export function getEmbedClass(element: HTMLElement): EmbedClass {
  return requireEmbedClass(getEmbedType(element));
}

export function getBlockEmbedClass(block: HTMLElement): EmbedClass {
  return getEmbedClass(getChildEmbed(block));
}

export function getEmbedTypeByClass(plugin: EmbedClass): string {
  // One plug-in object may serve several types. If it was registered for "a" and then for "b", the
  // answer is "b", the later entry.
  const entry = [...plugins].findLast(([, candidate]) => candidate === plugin);
  assert(entry, "the embed class is not registered");
  return entry[0];
}

export function getAllEmbedTypes(): string[] {
  return [...plugins.keys()];
}

export function getEmbedType(element: HTMLElement): string {
  const type = element.getAttribute(BLOCK_ATTR.EMBED_TYPE);
  assert(type, "the element has no embed type");
  return type;
}

export function getFileDisplayType(element: HTMLElement): string {
  const type = element.dataset.previewType;
  assert(type, "the element has no preview type");
  return type;
}

export function getChildEmbed(block: HTMLElement): HTMLElement {
  // Takes the first match in document order, at any depth within the block.
  const element = block.querySelector<HTMLElement>(EMBED_SELECTOR);
  assert(element, "the block holds no embed");
  return element;
}

export function getBlockEmbedType(block: HTMLElement): string {
  return getEmbedType(getChildEmbed(block));
}

export function getParentEmbed(node: Node): HTMLElement | null {
  // closest also tests the element it starts from, so the embed's own root counts as lying in the
  // embed.
  return getClosestElement(node)?.closest<HTMLElement>(EMBED_SELECTOR) ?? null;
}

/**
 * Looks only at the node itself: text nodes, null and elements further inside an embed give false.
 * For those inside, use getParentEmbed.
 */
export function isEmbed(node: Node | null | undefined): boolean {
  return node instanceof Element && node.getAttribute(BLOCK_ATTR.NODE_TYPE) === NODE_TYPE.EMBED;
}

export function nodeInEmber(node: Node): boolean {
  return getParentEmbed(node) !== null;
}

export function createEmbed(
  editor: Editor,
  container: HTMLElement,
  type: string,
  embedData: EmbedData,
  data: BlockData,
): HTMLElement {
  const element = requireEmbedClass(type).createElement(editor, container, embedData, data);
  // The marks are set after the plug-in has built the element, so during createElement the queries
  // by type cannot yet rely on them. Every later hook finds its plug-in through the type
  // attribute.
  element.setAttribute(BLOCK_ATTR.NODE_TYPE, NODE_TYPE.EMBED);
  element.setAttribute(BLOCK_ATTR.EMBED_TYPE, type);
  // Keeps the browser from editing the embed's inside as part of the surrounding text.
  element.contentEditable = "false";
  return element;
}

export function deleteEmbed(block: HTMLElement): void {
  // Only tells the plug-in, which may have no such hook. The element is not removed here, and it
  // must still be in the block, since both the type and the argument are read from it.
  getBlockEmbedClass(block).deleteElement?.(block, getChildEmbed(block));
}

export function saveData(editor: Editor, element: HTMLElement): EmbedData {
  const data = getEmbedClass(element).saveData(editor, element);
  // Stops a plug-in that returns nothing before its empty result can pass for the embed's data.
  assert(data, "the embed saved nothing");
  return data;
}

export function saveSelectionData(editor: Editor, element: HTMLElement): EmbedData {
  // A plug-in without a selection of its own, or with nothing to report, gives the data of the
  // whole embed.
  return getEmbedClass(element).saveSelectionData?.(editor, element) ?? saveData(editor, element);
}

export function clearSelection(editor: Editor, element: HTMLElement): boolean {
  return getEmbedClass(element).clearSelection?.(editor, element) ?? false;
}

/** The plug-ins' block menu entries, each with its embed type. */
export function getAllEmbedMenuItems(editor: Editor): Map<BlockMenuItem, string> {
  // The keys are the item objects themselves, so two entries with equal titles stay apart, while
  // one object offered by two types would keep only the later type.
  const types = new Map<BlockMenuItem, string>();
  for (const [type, plugin] of plugins) {
    for (const item of plugin.getEmbedOptions?.(editor).menuItems ?? []) types.set(item, type);
  }
  return types;
}

/** One quick-insert entry per embed type. */
export function getAllEmbedAutoSuggestItems(editor: Editor): Map<string, QuickInsertMenuItem> {
  const items = new Map<string, QuickInsertMenuItem>();
  for (const [type, plugin] of plugins) {
    // Of several entries the last one counts. A plug-in with no options or with an empty list is
    // left out.
    const item = plugin.getEmbedOptions?.(editor).autoSuggestItems?.at(-1);
    if (item) items.set(type, item);
  }
  return items;
}

export function adjustArrowMove(
  editor: Editor,
  event: KeyboardEvent,
  caretDetail: unknown,
  block: HTMLElement,
  offset: number,
  direction: "left" | "right",
): ArrowMove {
  // A missing hook and an undefined answer both become null, so callers have a single value to
  // test for no adjustment.
  return getBlockEmbedClass(block).adjustArrowMove?.(editor, event, caretDetail, block, offset, direction) ?? null;
}
