import { assert } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import type { BlockMenuItem } from "../interface/CommandItem.ts";
import type { QuickInsertMenuItem } from "../interface/QuickInsertMenuItem.ts";
import type { BlockClass, BlockOptions } from "./BlockClass.ts";
import { getBlockType } from "./blockElement.ts";

const DEFAULT_OPTIONS: BlockOptions = { textBlock: false };

const classesByType = new Map<string, BlockClass>();
const classesByPrefix = new Map<string, BlockClass>();

/** A second registration of a type, or of a prefix, replaces the first. */
export function registerBlockType(type: string, blockClass: BlockClass): void {
  classesByType.set(type, blockClass);
  const prefix = getBlockPrefix(blockClass);
  if (prefix) classesByPrefix.set(prefix, blockClass);
}

export function isBlockTypeRegistered(type: string): boolean {
  return classesByType.has(type);
}

export function getBlockClassByType(type: string): BlockClass {
  const blockClass = classesByType.get(type);
  if (blockClass) return blockClass;
  console.error(`unknown block type: ${type}`);
  assert(false, `unknown block type: ${type}`);
}

export function getBlockClass(block: HTMLElement): BlockClass {
  return getBlockClassByType(getBlockType(block));
}

export function getBlockTypeByClass(blockClass: BlockClass): string {
  const entry = [...classesByType].findLast(([, candidate]) => candidate === blockClass);
  assert(entry, "the block class is not registered");
  return entry[0];
}

export function getAllBlockPrefix(): string[] {
  return [...classesByPrefix.keys()];
}

export function getBlockClassByTextSuffix(text: string): BlockClass | undefined {
  return [...classesByPrefix].find(([prefix]) => text.endsWith(prefix))?.[1];
}

export function getBlockPrefix(blockClass: BlockClass): string | undefined {
  return blockClass.getBlockOptions?.().prefix;
}

/** An unknown type has the default options: its blocks show as placeholders, and undo must be able to put them back. */
export function getBlockOptionsByType(type: string): BlockOptions {
  return classesByType.get(type)?.getBlockOptions?.() ?? DEFAULT_OPTIONS;
}

export function getBlockOptions(block: HTMLElement): BlockOptions {
  return getBlockOptionsByType(getBlockType(block));
}

function collectItems<Item>(getItems: (blockClass: BlockClass) => Item[] | null | undefined): Map<Item, string> {
  const types = new Map<Item, string>();
  for (const [type, blockClass] of classesByType) {
    for (const item of getItems(blockClass) ?? []) types.set(item, type);
  }
  return types;
}

/** The block menu's entries, each with the block type that offers it. */
export function getAllBlockMenuItems(editor: Editor): Map<BlockMenuItem, string> {
  const isOffered = (item: BlockMenuItem) => item.supportMarkdown || !editor.isMarkdownOnly();
  return collectItems((blockClass) => blockClass.getBlockMenuItems?.(editor)?.filter(isOffered));
}

export function getAllBlockAutoSuggestItems(editor: Editor): Map<QuickInsertMenuItem, string> {
  return collectItems((blockClass) => blockClass.getBlockAutoSuggestItems?.(editor));
}
