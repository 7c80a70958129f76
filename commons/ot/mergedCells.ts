import { isEqual, omitBy, pickBy } from "es-toolkit";
import { getContainerBlocks, isTableDocBlock, type DocBlock, type DocData } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { genId } from "../doc/genId.ts";
import { findCoveringCell, mergeTables, type TableFields } from "../doc/mergeTables.ts";
import { deleteBlockOp, insertBlockOp, insertContainerOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";
import { isStructureField } from "./tableStructure.ts";

function findTables(doc: DocData): Map<string, TableFields> {
  const tables = doc.blocks.filter(isTableDocBlock);
  return new Map(tables.map((table) => [table.id, table as unknown as TableFields]));
}

function isStructure(_: unknown, field: string | number): boolean {
  return isStructureField(String(field));
}

/**
 * Who moves a table puts in a copy that has the same cells, and removes the original. The copy gets the shape that others
 * have given to the original meanwhile, and when both have moved it, one copy stays. The arguments are those of
 * `followMergedCells`.
 */
function followMovedTables(base: DocData, mine: DocData, theirs: DocData, merged: DocData): DocOp {
  const ops: DocOp[] = [];
  let result = merged;
  const add = (op: DocOp) => {
    ops.push(op);
    result = DocType.apply(result, op);
  };
  const indexOf = (id?: string) => result.blocks.findIndex((block) => block.id === id);
  for (const myTable of mine.blocks.filter(isTableDocBlock)) {
    const cells = new Set(myTable.children);
    const findTable = ({ blocks }: DocData) =>
      blocks.find(({ id }) => id === myTable.id) ?? blocks.find((block) => block.children?.some((id) => cells.has(id)));
    const [before, theirTable] = [findTable(base), findTable(theirs)];
    if (!theirTable || myTable.id === theirTable.id) continue;
    const [copy, double] = theirTable.id === before?.id ? [myTable, theirTable] : [theirTable, myTable];
    const present = result.blocks[indexOf(copy.id)];
    const createCell = () => {
      const id = genId();
      add(insertContainerOp(id, [createTextBlockData()]));
      return id;
    };
    const [stored, left, right] = [before ?? null, theirTable, myTable] as unknown as [
      TableFields | null,
      TableFields,
      TableFields,
    ];
    const shape = present && mergeTables(stored, left, right, createCell);
    if (!shape) continue;
    const shaped = { ...omitBy(present, isStructure), ...pickBy(shape, isStructure) } as DocBlock;
    add(updateBlockOp("blocks", indexOf(copy.id), present, shaped));
    if (indexOf(double.id) >= 0) add(deleteBlockOp("blocks", indexOf(double.id)));
  }
  return composeOps(ops);
}

function isBlank({ type, text }: DocBlock): boolean {
  return type === "text" && !text?.some(({ insert }) => insert);
}

/**
 * Who merges cells moves what they hold. What somebody else writes in such a cell meanwhile is left where no table shows
 * it, so it has to be moved as well. (For deleted cells see `rescuedLines.ts`.) `mine` and `theirs` have gone on from
 * `base`, and `merged` holds both. Only one of the two may do it, or words would stand there twice.
 */
export function followMergedCells(base: DocData, mine: DocData, theirs: DocData, merged: DocData): DocOp {
  const moves = followMovedTables(base, mine, theirs, merged);
  const result = DocType.apply(merged, moves);
  const tables = findTables(base);
  const ops: DocOp[] = [];
  const [shown, ...sides] = [result, mine, theirs].map(findTables);
  for (const [id, before] of tables) {
    const table = shown?.get(id);
    if (!table || table.children === before.children) continue;
    for (const cellId of before.children.filter((child) => !table.children.includes(child))) {
      const lines = getContainerBlocks(result, cellId) ?? [];
      const target = [...sides.map((side) => side.get(id)), table]
        .map((reshaped) => reshaped && findCoveringCell(before, reshaped, cellId))
        .find((covering) => covering && table.children.includes(covering));
      const end = target && getContainerBlocks(result, target)?.length;
      // Whoever took the cell out has dealt with the lines that they saw in it.
      const takers = [mine, theirs].filter((side) => !findTables(side).get(id)?.children.includes(cellId));
      const seen = (takers.length > 0 ? takers : [base]).flatMap((side) => getContainerBlocks(side, cellId) ?? []);
      const isNew = (line: DocBlock) =>
        !isBlank(line) && !seen.some(({ id: seenId, text }) => seenId === line.id && isEqual(text, line.text));
      const written = lines.filter(isNew);
      if (!end || written.length === 0) continue;
      lines.forEach((line, at) => isNew(line) && ops.unshift(deleteBlockOp(cellId, at)));
      // The cell may come back with an undo, and then needs a line.
      if (written.length === lines.length) ops.push(insertBlockOp(cellId, 0, createTextBlockData()));
      written.forEach((line, at) => ops.push(insertBlockOp(target, end + at, line)));
    }
  }
  return composeOps([moves, ...ops]);
}
