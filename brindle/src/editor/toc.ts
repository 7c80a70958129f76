import { once } from "es-toolkit";
import { withoutExtraMarks } from "../../../base/index.ts";
import { getListNumber } from "../../../commons/index.ts";
import { getBlockPlainText } from "../blocks/blockData.ts";
import { getBlockContent, getBlockId, getBlockType } from "../blocks/blockElement.ts";
import { getBlockHeading, isHeadingBlock } from "../blocks/blockFields.ts";
import { isList, isTextTypeBlock } from "../blocks/blockKinds.ts";
import { getNextBlock, getPreviousBlock, getTopBlock } from "../blocks/container/navigation.ts";
import { getLevel, getStart, isOrdered, isTextOnly } from "../blocks/list/listElement.ts";
import { BLOCK_TYPE } from "../interface/enums.ts";
import type { Editor } from "./Editor.ts";

/** A heading in the outline of a note. */
export interface TocEntry {
  blockId: string;
  text: string;
  children: TocEntry[];
  /** 1 to 8; 0 for the title. */
  level: number;
  /** The block's type, or "title". */
  type: string;
  start?: number;
  ordered?: boolean;
  /** The number as a numbered list shows it. */
  startText?: string;
  title?: true;
}

function isTextHeading(block: HTMLElement): boolean {
  return isHeadingBlock(block) && isTextTypeBlock(block);
}

/** A formula is drawn without words, so its source stands for it. */
function readHeading(block: HTMLElement): string {
  const content = getBlockContent(block);
  if (!content.querySelector("[role=math]")) return withoutExtraMarks(content.textContent);
  const parts = Array.from(content.childNodes, (part) =>
    part instanceof Element && part.matches("[role=math]") ? part.getAttribute("aria-label") : part.textContent,
  );
  return withoutExtraMarks(parts.join(""));
}

function toEntry(block: HTMLElement): TocEntry {
  const text = getBlockPlainText(block) && readHeading(block);
  const entry = {
    blockId: getBlockId(block),
    text,
    children: [],
    level: getBlockHeading(block),
    type: getBlockType(block),
  };
  if (!isList(block)) return entry;
  if (isTextOnly(block)) return { ...entry, type: BLOCK_TYPE.TEXT };
  const [start, ordered] = [getStart(block), isOrdered(block)];
  return { ...entry, start, ordered, ...(ordered && { startText: getListNumber(getLevel(block), start) }) };
}

/** Under a title, the title is the only entry of the top level. */
function getEditorToc(editor: Editor): TocEntry[] {
  const headings = editor.getAllBlocks().filter(isTextHeading);
  const title = headings[0] && editor.isTitleBlock(headings[0]) ? headings.shift() : undefined;
  const top: TocEntry[] = [];
  let path: TocEntry[] = [];
  for (const entry of headings.map(toEntry)) {
    if (!entry.text) continue;
    path = path.filter(({ level }) => level < entry.level);
    (path.at(-1)?.children ?? top).push(entry);
    path.push(entry);
  }
  if (!title) return top;
  return [{ ...toEntry(title), children: top, level: 0, type: "title", title: true }];
}

export function updateEditorToc(editor: Editor): void {
  if (!editor.isValid() || editor.isChildEditor()) return;
  const readToc = once(() => getEditorToc(editor));
  editor.events.emit("tocChange", editor, readToc);
  editor.callbacks.onUpdateToc?.(editor, readToc());
}

/** The headings on either side of a block. A heading is its own neighbour. */
export function getBlockTocInfo(block: HTMLElement): { prevHeadingBlockId?: string; nextHeadingBlockId?: string } {
  const find = (step: (from: HTMLElement) => HTMLElement | null) => {
    let candidate = getTopBlock(block);
    while (candidate && !isHeadingBlock(candidate)) candidate = step(candidate);
    return candidate ? getBlockId(candidate) : undefined;
  };
  return { prevHeadingBlockId: find(getPreviousBlock), nextHeadingBlockId: find(getNextBlock) };
}
