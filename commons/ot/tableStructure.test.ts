import { range } from "es-toolkit";
import { expect, test } from "vitest";
import { getContainerBlocks, type DocBlock, type DocData } from "../doc/DocData.ts";
import { type IdGrid, readIdGrid, type TableFields, transpose, withGrid } from "../doc/mergeTables.ts";
import { toPlainText } from "../text/richText.ts";
import { deleteBlockOp, insertBlockOp, insertContainerOp, updateBlockOp } from "./blockOps.ts";
import { composeOps, DocType, type DocOp } from "./DocType.ts";

const EMPTY = { id: "_table", type: "table", rows: 0, cols: 0, children: [], colsWidth: [50, 50] };

const gridOf = (doc: DocData): IdGrid => readIdGrid(doc.blocks[0] ?? {}) ?? [];
const toTable = (ids: IdGrid): DocBlock => withGrid(EMPTY as unknown as TableFields, ids) as unknown as DocBlock;
const lineIn = (id: string): DocBlock[] => [{ id: `${id}t`, type: "text", text: [{ insert: id }] }];

/** One person's copy, with what the service has not confirmed yet. */
class Person {
  pending: DocOp[] = [];
  version = 0;
  private count = 0;

  constructor(
    readonly name: string,
    public doc: DocData,
    private readonly random: (below: number) => number,
  ) {}

  /** The texts in the table as this person sees it. */
  texts(): string[] {
    const lines = gridOf(this.doc).flatMap((row) => row.flatMap((id) => getContainerBlocks(this.doc, id) ?? []));
    return [...new Set(lines.map((line) => toPlainText(line.text ?? [])))];
  }

  /** A new line, a deleted one, or two cells made one. Answers the texts that it takes away. */
  change(): string[] {
    const { random } = this;
    const before = gridOf(this.doc);
    const turn = random(2) === 0 ? transpose<string> : (ids: IdGrid) => ids;
    const created: string[] = [];
    const create = () => created[created.push(`_${this.name}${this.count++}`) - 1] ?? "";
    let ids = turn(before).map((line) => [...line]);
    const at = random(ids.length);
    const kind = random(5);
    if (kind < 3)
      ids.splice(
        at,
        0,
        (ids[at] ?? []).map((id, col) => (id === ids[at - 1]?.[col] ? id : create())),
      );
    else if (kind === 3 && ids.length > 1) ids.splice(at, 1);
    else
      ids = ids.map((line, row) => (row === at && line[1] ? [line[0] ?? "", line[0] ?? "", ...line.slice(2)] : line));

    const table = toTable(turn(ids));
    table.colsWidth = range(Number(table.cols)).map(() => 50);
    if (!readIdGrid(table)) return [];
    const seen = this.texts();
    this.submit(created.map((id) => insertContainerOp(id, lineIn(id))));
    if (kind === 4) {
      const target = ids[at]?.[0] ?? "";
      for (const id of before.flat().filter((old) => !ids.flat().includes(old))) this.moveLines(id, target);
    }
    this.submit([updateBlockOp("blocks", 0, this.doc.blocks[0] ?? table, table)]);
    const left = this.texts();
    return seen.filter((text) => !left.includes(text));
  }

  receive(log: { op: DocOp; by: Person }[]): void {
    for (const { op, by } of log.slice(this.version)) {
      this.version++;
      if (by === this) {
        this.pending.shift();
        continue;
      }
      let passing = op;
      this.pending = this.pending.map((own) => {
        const moved = DocType.transform(own, passing, "left");
        passing = DocType.transform(passing, own, "right");
        return moved;
      });
      this.doc = DocType.apply(this.doc, passing);
    }
  }

  private moveLines(from: string, to: string): void {
    for (const line of getContainerBlocks(this.doc, from) ?? []) {
      const copy = { ...line, id: `_${this.name}${this.count++}` };
      this.submit([insertBlockOp(to, 0, copy), deleteBlockOp(from, 0)]);
    }
  }

  private submit(ops: DocOp[]): void {
    const op = composeOps(ops);
    this.doc = DocType.apply(this.doc, op);
    this.pending.push(op);
  }
}

test("three people who reshape one table end with one valid grid that holds every text that nobody took away", () => {
  for (const seed of range(1, 150)) {
    let state = seed * 48_271;
    const random = (below: number) => (state = (state * 48_271) % 2_147_483_647) % below;
    const start = [
      ["_a", "_b"],
      ["_c", "_d"],
    ];
    const containers = Object.fromEntries(start.flat().map((id) => [id, lineIn(id)]));
    let stored = { blocks: [toTable(start)], comments: {}, ...containers } as DocData;
    const log: { op: DocOp; by: Person }[] = [];
    const people = ["x", "y", "z"].map((name) => new Person(name, stored, random));
    const seen = new Set<string>();
    const taken = new Set<string>();

    const send = (by: Person) => {
      if (by.pending.length === 0) return;
      let op = by.pending[0] ?? null;
      for (const { op: other } of log.slice(by.version)) op = DocType.transform(op, other, "left");
      log.push({ op, by });
      stored = DocType.apply(stored, op);
    };
    for (let step = 0; step < 16; step++) {
      const person = people[random(3)];
      const kind = random(4);
      if (!person) continue;
      if (kind < 2) for (const text of person.change()) taken.add(text);
      else if (kind === 2) send(person);
      if (kind > 1) person.receive(log);
      for (const text of person.texts()) seen.add(text);
    }
    for (const person of people) {
      while (person.pending.length > 0) {
        send(person);
        person.receive(log);
      }
    }

    const cells = gridOf(stored).flat();
    for (const person of people) {
      person.receive(log);
      expect(person.doc, `seed ${seed}`).toEqual(stored);
    }
    expect(stored.blocks[0]?.colsWidth, `widths of seed ${seed}`).toHaveLength(gridOf(stored)[0]?.length ?? 0);
    const left = people[0]?.texts() ?? [];
    expect(
      [...seen].filter((text) => !taken.has(text) && !left.includes(text)),
      `lost with seed ${seed}`,
    ).toEqual([]);
    expect(
      cells.filter((id) => !getContainerBlocks(stored, id)),
      `without content, seed ${seed}`,
    ).toEqual([]);
  }
});
