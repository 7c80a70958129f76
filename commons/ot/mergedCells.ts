import { isEqual } from "es-toolkit";
import { getContainerBlocks, isTableDocBlock, type DocBlock, type DocData } from "../doc/DocData.ts";
import { createTextBlockData } from "../doc/createDoc.ts";
import { findCoveringCell, type TableFields } from "../doc/mergeTables.ts";
import { deleteBlockOp, insertBlockOp } from "./blockOps.ts";
import { composeOps, type DocOp } from "./DocType.ts";

function findTables(doc: DocData): Map<string, TableFields> {
  const tables = doc.blocks.filter(isTableDocBlock);
  return new Map(tables.map((table) => [table.id, table as unknown as TableFields]));
}

function isBlank({ type, text }: DocBlock): boolean {
  return type === "text" && !text?.some(({ insert }) => insert);
}

/**
 * Who merges cells moves what they hold. What somebody else writes in such a cell meanwhile is left where no table shows
 * it, so it has to be moved as well. `mine` and `theirs` have gone on from `base`, and `merged` holds both. Only one of
 * the two may do it, or words would stand there twice.
 */
export function followMergedCells(base: DocData, mine: DocData, theirs: DocData, merged: DocData): DocOp {
  const tables = findTables(base);
  if (tables.size === 0) return null;
  const ops: DocOp[] = [];
  const [shown, ...sides] = [merged, mine, theirs].map(findTables);
  for (const [id, before] of tables) {
    const table = shown?.get(id);
    if (!table || table.children === before.children) continue;
    for (const cellId of before.children.filter((child) => !table.children.includes(child))) {
      const lines = getContainerBlocks(merged, cellId) ?? [];
      const target = [...sides.map((side) => side.get(id)), table]
        .map((reshaped) => reshaped && findCoveringCell(before, reshaped, cellId))
        .find((covering) => covering && table.children.includes(covering));
      const end = target && getContainerBlocks(merged, target)?.length;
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
  return composeOps(ops);
}
