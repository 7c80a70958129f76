import { isEqual, pickBy } from "es-toolkit";
import { assert, CellGrid } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import { getEditor } from "../../editor/registry.ts";
import { t } from "../../locale/i18n.ts";
import type { BlockData } from "../../text/BlockData.ts";
import type { BlockClass } from "../BlockClass.ts";
import { saveData } from "../blockData.ts";
import { getBlockContent } from "../blockElement.ts";
import { complexHooks, loadChildContainer } from "../complexHooks.ts";
import { getChildContainers } from "../container/navigation.ts";

function createTable(editor: Editor, data: BlockData): HTMLElement {
  const { rows, cols, children } = data;
  assert(typeof rows === "number" && typeof cols === "number" && children, "the table has no grid");
  const table = document.createElement("table");
  new CellGrid({ ...data, rows, cols, children }).forEach((slots) => {
    const row = table.insertRow();
    slots.forEach(({ cellId, virtual, colSpan, rowSpan, col }) => {
      if (virtual) return;
      const cell = Object.assign(row.insertCell(), { colSpan, rowSpan });
      cell.dataset.col = String(col);
      loadChildContainer(editor, cell, cellId);
    });
  });
  return table;
}

/** The container of the nearest cell above or below that covers the given cell's first column. */
function findVerticalNeighbour(
  block: HTMLElement,
  container: HTMLElement,
  direction: "top" | "bottom",
): HTMLElement | null {
  const containers = getChildContainers(block);
  const index = containers.indexOf(container);
  const col = Number(container.closest("td")?.dataset.col);
  const coversColumn = (other: HTMLElement) => {
    const cell = other.closest("td");
    const first = Number(cell?.dataset.col);
    return cell !== null && first <= col && col < first + cell.colSpan;
  };
  return (
    (direction === "top"
      ? containers.slice(0, index).findLast(coversColumn)
      : containers.slice(index + 1).find(coversColumn)) ?? null
  );
}

/** A plain grid whose cells can be written in. Its structure, widths and looks are kept as stored. */
export const tableBlock: BlockClass = {
  ...complexHooks,
  createBlockContent(editor, _id, data) {
    const content = document.createElement("div");
    content.append(createTable(editor, data));
    return content;
  },
  updateBlockData(block, data) {
    const layoutOf = (fields: BlockData) =>
      pickBy(fields, (_, key) => /^(rows|cols|children|.*_(col|row)Span)$/.test(String(key)));
    if (!isEqual(layoutOf(data), layoutOf(saveData(block))))
      getBlockContent(block).replaceChildren(createTable(getEditor(block), data));
  },
  getSubContainerInComplexBlock: findVerticalNeighbour,
  getAbstract: () => `[${t("table.abstract")}]`,
};
