import { isString, range, uniq } from "es-toolkit";
import { CellGrid } from "../../commons/index.ts";

type Fields = Record<string, unknown>;

/** The text of a co-edited note's document, a line per block, and beside it the names of the files in there. */
export function documentLines(document: unknown): { lines: string[]; startsWithTitle: boolean; unread: string[] } {
  const blocks = documentBlocks(document);
  const unread = blocks.flatMap(fileNames);
  return { lines: blocks.map(blockLine), startsWithTitle: blocks[0]?.heading === 1, unread };
}

/** Of cards, previews and links. A picture's name isn't shown. */
function fileNames(block: Fields): string[] {
  const card = block.embedType === "office" ? [fieldsOf(block.embedData)] : [];
  const links = blockBoxes(block).filter(({ type }) => type === "file");
  return [...card, ...links].map(({ fileName }) => fileName).filter(isString);
}

/**
 * A co-edited note's blocks in reading order, those of table cells and code included. Clients write documents, so nothing
 * of their form is taken for granted.
 */
export function documentBlocks(document: unknown): Fields[] {
  const containers = fieldsOf(document);
  const blocks: Fields[] = [];
  const visited = new Set<unknown>();
  const waiting = listOf(containers.blocks).toReversed();

  while (waiting.length > 0) {
    const block = fieldsOf(waiting.pop());
    blocks.push(block);
    for (const id of listOf(block.children).toReversed()) {
      if (typeof id !== "string" || visited.has(id)) continue;
      visited.add(id);
      for (const child of listOf(containers[id]).toReversed()) waiting.push(child);
    }
  }
  return blocks;
}

export function blockLine({ text }: Fields): string {
  return listOf(text).map(runText).join("");
}

/** The words in the row of the table cell that holds the block; none outside of tables. */
export function rowLine(document: unknown, block: Fields): string {
  const containers = fieldsOf(document);
  const cellId = Object.keys(containers).find((id) => listOf(containers[id]).includes(block));
  const isInside = ({ type, children }: Fields) => type === "table" && listOf(children).includes(cellId);
  const table = cellId && documentBlocks(document).find(isInside);
  if (!table) return "";
  const grid = CellGrid.readOf(table);
  const rows = range(grid.rowCount).map((row) => range(grid.colCount).map((col) => grid.getCell({ col, row }).cellId));
  const row = rows.find((ids) => ids.includes(cellId)) ?? [];
  const lines = uniq(row).flatMap((id) => listOf(containers[id]).map((other) => blockLine(fieldsOf(other)).trim()));
  return lines.filter(Boolean).join(", ");
}

/** The records of the block's inline boxes. */
export function blockBoxes({ text }: Fields): Fields[] {
  return listOf(text)
    .map((run) => fieldsOf(fieldsOf(run).attributes))
    .filter(({ box }) => box);
}

/**
 * An inline box, such as a mention, has a placeholder as its text and its words in its attributes. A line break may have
 * none, and must still part the words around it.
 */
function runText(run: unknown): string {
  const { insert, attributes } = fieldsOf(run);
  const { box, type, text, name } = fieldsOf(attributes);
  const words = box ? (text ?? name ?? (type === "br" ? " " : "")) : insert;
  return typeof words === "string" ? words : "";
}

function fieldsOf(value: unknown): Fields {
  return typeof value === "object" && value !== null ? (value as Fields) : {};
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}
