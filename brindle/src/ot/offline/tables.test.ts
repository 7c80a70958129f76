// Three people who write in one table, reshape it and move it, live and after long offline times.
import { range } from "es-toolkit";
import { expect, test } from "vitest";
import {
  composeOps,
  type DocBlock,
  type DocData,
  deleteBlockOp,
  editTextOp,
  getContainerBlocks,
  insertBlockOp,
  insertContainerOp,
  isTableDocBlock,
  toPlainText,
  updateBlockOp,
} from "../../../../commons/index.ts";
import * as shape from "../../blocks/table/reshaping.ts";
import { type CellRange, TableCellGrid, type TableFields } from "../../blocks/table/TableCellGrid.ts";
import { Service, Writer } from "../testing/Writer.ts";

const STEPS = 40;

/**
 * Without `insert` the text is an empty list, not a run with nothing in it, which is what the
 * filter in `merge` takes for an empty line.
 */
const line = (id: string, insert = ""): DocBlock => ({ id, type: "text", text: insert ? [{ insert }] : [] });
/**
 * Typing puts a mark, such as <12>, at the very start of a line, so none is typed into the middle
 * of another and the pattern finds them whole.
 */
const marksOf = ({ text }: DocBlock) => toPlainText(text ?? []).match(/<\d+>/g) ?? [];
/**
 * Only the top list and the cells that a block in it names as children count. Text left in a cell
 * that its table has dropped is therefore not shown, even if the container still exists.
 */
const keysOf = ({ blocks }: DocData) => ["blocks", ...blocks.flatMap(({ children = [] }) => children)];
const marksIn = (doc: DocData) =>
  new Set(keysOf(doc).flatMap((key) => (getContainerBlocks(doc, key) ?? []).flatMap(marksOf)));

function createNote(): DocData {
  const table = { id: "_t", type: "table", text: [], rows: 2, cols: 2, colsWidth: [50, 60] };
  const children = ["_a", "_b", "_c", "_d"];
  const cells = Object.fromEntries(children.map((id) => [id, [line(`${id}1`)]]));
  return { blocks: [line("_1", "above"), { ...table, children }, line("_2", "below")], comments: {}, ...cells };
}

/** Keeps what people have typed and deleted. */
class Note extends Service {
  readonly typed: string[] = [];
  readonly deleted = new Set<string>();
  /**
   * One counter for all three people, so blocks and cells made apart from each other never share
   * an id.
   */
  private ids = 0;

  constructor(readonly below: (bound: number) => number) {
    super(createNote());
  }

  newId(): string {
    return `_n${this.ids++}`;
  }

  /**
   * The number is the mark's index in `typed`, so no two marks are alike, whoever types them.
   */
  newMark(): string {
    const mark = `<${this.typed.length}>`;
    this.typed.push(mark);
    return mark;
  }
}

/**
 * A simulated writer whose choices all come from the note's `below`. Being away only stops sending
 * and receiving in the test's loop; acting goes on against the person's own copy.
 */
class Person extends Writer<Note> {
  isAway = false;

  act(): void {
    const { below } = this.note;
    const table = this.doc.blocks.find(isTableDocBlock);
    const places = keysOf(this.doc).flatMap((cell) =>
      (getContainerBlocks(this.doc, cell) ?? []).flatMap(({ type }, at) => (type === "text" ? [{ cell, at }] : [])),
    );
    const { cell: key = "blocks", at: index = 0 } = places[below(places.length)] ?? {};
    // Of 20 kinds, 0 to 8 type into a line, 9 adds a line, 10 moves the table and 11 deletes it
    // one time in three. The rest reshape it, as does 11 otherwise. Once the table is gone, every
    // act is typing.
    const kind = below(20);
    if (!table || kind < 9) return this.submit(editTextOp(key, index, [{ insert: this.note.newMark() }]));
    if (kind === 9) return this.submit(insertBlockOp(key, index, line(this.note.newId(), this.note.newMark())));
    if (kind === 10) return this.moveTable(table);
    if (kind === 11 && below(3) === 0)
      return this.removing(() => this.submit(deleteBlockOp("blocks", this.doc.blocks.indexOf(table))));
    this.reshape(table as unknown as TableFields, kind);
  }

  /**
   * Excuses only marks that stood in this person's own copy and vanished through `work`. A mark
   * that someone else typed meanwhile, and that has not arrived here, is not excused and has to
   * survive the merge.
   */
  private removing(work: () => void): void {
    const before = marksIn(this.doc);
    work();
    const after = marksIn(this.doc);
    for (const mark of before) if (!after.has(mark)) this.note.deleted.add(mark);
  }

  /**
   * Not wrapped in `removing`, because a move may cost no mark. The new block keeps the same
   * children, so the cells are carried over rather than copied.
   */
  private moveTable(table: DocBlock): void {
    const { blocks } = this.doc;
    const [from, to] = [blocks.indexOf(table), this.note.below(blocks.length + 1)];
    this.submit(insertBlockOp("blocks", to, { ...table, id: this.note.newId() }));
    // The copy pushes the old table down when it lands at or above it. With the table at 1, a copy
    // put at 0 leaves the old one at 2; a copy put at 3 leaves it at 1.
    this.submit(deleteBlockOp("blocks", to <= from ? from + 1 : from));
  }

  private reshape(table: TableFields, kind: number): void {
    const { below } = this.note;
    const { rows, cols } = table;
    // Submits the new cell's container at once. The reshaped table is submitted only after the
    // shape function returns, so it never names a cell that has no container yet.
    const create = () => {
      const id = this.note.newId();
      this.submit(insertContainerOp(id, [line(this.note.newId())]));
      return id;
    };
    const fresh = { create, width: 100 };
    const [startRow, startCol] = [below(rows), below(cols)];
    // At most two by two cells, cut off at the table's edge: in two rows, a start at row 1 also
    // ends there.
    const area = {
      startRow,
      startCol,
      endRow: Math.min(rows - 1, startRow + below(2)),
      endCol: Math.min(cols - 1, startCol + below(2)),
    };
    if (kind < 13) this.change(shape.withNewRows(table, below(rows + 1), 1, fresh));
    else if (kind < 15) this.change(shape.withNewColumns(table, below(cols + 1), 1, fresh));
    else if (kind === 15 && rows > 1) this.change(shape.withoutRows(table, { ...area, endRow: startRow }));
    else if (kind === 16 && cols > 1) this.change(shape.withoutColumns(table, { ...area, endCol: startCol }, 100));
    else if (kind === 17)
      this.change(shape.withSplitCells(table, { startRow: 0, startCol: 0, endRow: rows - 1, endCol: cols - 1 }, fresh));
    else this.merge(shape.withSplitCells(table, area, fresh), area);
  }

  /**
   * A reshaping may drop cells, so their marks are noted as deleted. The block is looked up again
   * because its place and stored state are needed for the update.
   */
  private change(table: TableFields): void {
    const index = this.doc.blocks.findIndex(isTableDocBlock);
    const stored = this.doc.blocks[index];
    if (stored) this.removing(() => this.submit(updateBlockOp("blocks", index, stored, table as unknown as DocBlock)));
  }

  /** As the editor does it: the lines are put into the first cell, then taken from the others. */
  private merge(table: TableFields, area: CellRange): void {
    const [target, ...sources] = TableCellGrid.fromData(table).getCellsIn(area);
    if (!target || sources.length === 0) return;
    this.change(table);
    // By the time the merged table drops these cells, their marks already stand in the target.
    // `removing` then finds them still shown and excuses none, so a merge that loses text fails
    // the test.
    for (const { cellId } of sources) {
      const lines = getContainerBlocks(this.doc, cellId) ?? [];
      for (const block of lines.filter(({ text }) => text?.length))
        this.submit(
          insertBlockOp(target.cellId, (getContainerBlocks(this.doc, target.cellId) ?? []).length, {
            ...block,
            id: this.note.newId(),
          }),
        );
      // Each deletion moves the next line up to index 0, so two lines take two deletions at 0. The
      // fresh empty line goes in with the same operation, so the cell is at no step without a
      // line.
      this.submit(
        composeOps([...lines.map(() => deleteBlockOp(cellId, 0)), insertBlockOp(cellId, 0, line(this.note.newId()))]),
      );
    }
    this.change(shape.withMergedCells(table, area));
  }
}

test("three people lose no word in a table, and end with one valid grid", () => {
  for (const seed of range(1, 200)) {
    let state = seed * 48_271;
    // Repeatable draws, so a failing seed can be run again alone. The state stays below 2^31 and
    // its product below 2^53, so the arithmetic is exact. For seed 1 the first draw is 182605794,
    // and `below(3)` gives 0.
    const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
    const note = new Note(below);
    const people = ["ann", "bob", "carl"].map((name) => new Person(note, name));
    for (let step = 0; step < STEPS; step++) {
      const person = people[below(3)];
      if (!person) continue;
      if (below(12) === 0) person.isAway = !person.isAway;
      const kind = below(8);
      if (kind < 4) person.act();
      else if (!person.isAway && kind < 6) person.send();
      else if (!person.isAway) person.receive();
    }
    // Those who are still away take part too, since `isAway` is not looked at here. This is where
    // long offline work meets everyone else's.
    for (const person of [...people, ...people, ...people]) {
      person.receive();
      person.send();
    }
    for (const person of people) {
      // One more receive, because the others may have sent after this person's last one.
      person.receive();
      expect(person.doc, `copies of seed ${seed}`).toEqual(note.data);
    }

    const shown = marksIn(note.data);
    expect(
      note.typed.filter((mark) => !shown.has(mark) && !note.deleted.has(mark)),
      `lost with seed ${seed}`,
    ).toEqual([]);
    const tables = note.data.blocks.filter(isTableDocBlock);
    const cells = tables.flatMap(({ children }) => children);
    // Moves made at the same time could leave two tables that name the same cells; a repeated id
    // makes the set smaller than the list.
    expect(new Set(cells).size, `cells that stand once, seed ${seed}`).toBe(cells.length);
    expect(
      cells.filter((id) => !getContainerBlocks(note.data, id)?.length),
      `cells without a line, seed ${seed}`,
    ).toEqual([]);
    for (const table of tables) {
      expect(() => TableCellGrid.fromData(table), `grid of seed ${seed}`).not.toThrow();
      expect(table.colsWidth, `widths of seed ${seed}`).toHaveLength(table.cols);
    }
  }
});
