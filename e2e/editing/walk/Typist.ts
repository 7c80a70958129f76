import { union } from "es-toolkit";
import type { RemoteDocContainer } from "../../../brindle/src/ot/RemoteDocContainer.ts";
import {
  isTableDocBlock,
  RichTextType,
  type DocBlock,
  type TableDocBlock,
  type TextChangeOp,
  type TextOp,
} from "../../../commons/index.ts";
import type { Deed, Judge } from "./Judge.ts";
import type { Random } from "./Random.ts";
import type { Screen } from "./Screen.ts";
import { runOf, sentencesOf } from "./sentencesOf.ts";

interface Place {
  key: string;
  index: number;
  block: DocBlock;
}

/** A person at a page. Like the editor, each action changes the screen and submits what it saw there. */
export class Typist {
  readonly deeds: Deed[] = [];
  private readonly undoable: string[] = [];

  constructor(
    private readonly userId: string,
    private readonly doc: RemoteDocContainer,
    private readonly screen: Screen,
    private readonly judge: Judge,
    private readonly random: Random,
    private readonly newId: () => string,
    /** Moves, joins and splits lines. */
    private readonly arranges = false,
  ) {}

  /** @returns the name of what was done. */
  act(): string {
    const { random, screen } = this;
    const key = random.chance(80) ? "blocks" : (random.pick(screen.keys) ?? "blocks");
    // Most of the work is on the first blocks, so that people get in each other's way.
    const index = random.below(Math.min(screen.blocks(key).length, random.chance(70) ? 3 : Infinity));
    const block = screen.blocks(key)[index];
    const roll = random.below(100);
    if (!block || roll < 8) return this.paste(key, index);
    const place = { key, index, block };
    if (roll < 12) return this.deleteBlock(place);
    if (this.arranges && roll < 24) return this.arrange(place);
    if (isTableDocBlock(block)) return this.changeTable(place, block);
    if (roll < 14 && key === "blocks") return this.insertTable(index);
    if (roll < 20) return this.setField(place);
    if (roll < 24) return this.convert(place);
    if (roll < 30) return this.undo();
    const sentence = random.pick(sentencesOf(block));
    if (sentence && roll < 36) return this.format(place, sentence);
    if (sentence && roll < 46) return this.deleteSentence(place, sentence);
    if (sentence && roll < 52) return this.comment(place, sentence);
    return this.type(place);
  }

  private record(tell: (deed: Deed) => void): void {
    const epoch = (this.doc.data().meta?.epoch ?? 0) as number;
    const deed = { userId: this.userId, time: Date.now(), epoch };
    this.deeds.push(deed);
    tell(deed);
  }

  private edit(place: Place, offset: number, step: TextChangeOp): void {
    this.change(place, offset > 0 ? [{ retain: offset }, step] : [step]);
  }

  private change({ key, index, block }: Place, change: TextChangeOp[]): void {
    block.text = RichTextType.apply(block.text ?? [], change) as TextOp[];
    void this.doc.submitRichTextBlockOps(key, index, change);
  }

  private offsetOf(block: DocBlock, sentence: string): number {
    const sentences = sentencesOf(block);
    return sentences.slice(0, sentences.indexOf(sentence)).join("").length;
  }

  private type(place: Place): string {
    const present = sentencesOf(place.block);
    const gap = this.random.below(present.length + 1);
    const text = this.judge.newSentence();
    this.record((deed) => this.judge.typed(deed, text, place.block.id, present[gap - 1], present[gap]));
    this.edit(place, present.slice(0, gap).join("").length, runOf(text));
    this.undoable.push(text);
    return "type";
  }

  private deleteSentence(place: Place, text: string): string {
    this.record((deed) => this.judge.deleted(deed, text));
    this.edit(place, this.offsetOf(place.block, text), { delete: text.length });
    return "delete text";
  }

  private undo(): string {
    const text = this.undoable.pop() ?? "";
    for (const key of this.screen.keys) {
      const index = this.screen.blocks(key).findIndex((block) => sentencesOf(block).includes(text));
      const block = this.screen.blocks(key)[index];
      if (block) this.deleteSentence({ key, index, block }, text);
    }
    return "undo";
  }

  private format(place: Place, text: string): string {
    this.edit(place, this.offsetOf(place.block, text), {
      retain: text.length,
      attributes: { "style-bold": this.random.chance(50) || null },
    });
    return "format";
  }

  private comment(place: Place, text: string): string {
    const id = this.newId();
    this.record((deed) => this.judge.commented(deed, id, text));
    const said = { blocks: [{ id, type: "text", text: [{ insert: id }] }], comments: {} };
    void this.doc.createComment(id, id, this.userId, this.userId, "", said, text);
    const attributes = { [`comment-${id}`]: id };
    this.edit(place, this.offsetOf(place.block, text), { retain: text.length, attributes });
    return "comment";
  }

  private newBlock(): DocBlock {
    const text = this.judge.newSentence();
    const block = { id: this.newId(), type: "text", text: [runOf(text)] };
    this.record((deed) => this.judge.typed(deed, text, block.id));
    return block;
  }

  private insert(key: string, index: number, block: DocBlock): void {
    this.screen.blocks(key).splice(index, 0, block);
    void this.doc.insertBlocks(key, index, [block]);
    this.screen.showCells();
  }

  private paste(key: string, index: number): string {
    for (let count = this.random.below(3); count >= 0; count--) this.insert(key, index, this.newBlock());
    return "paste";
  }

  private deleteBlock({ key, index, block }: Place): string {
    this.record((deed) => this.judge.deletedBlock(deed, block));
    this.removeCells(block.children ?? []);
    this.screen.blocks(key).splice(index, 1);
    void this.doc.deleteObject(key, index);
    this.screen.showCells();
    return "delete block";
  }

  /** As the editor does it: the copy first, then the removal. */
  private arrange({ key, index, block }: Place): string {
    const blocks = this.screen.blocks(key);
    const remove = (at: number) => {
      blocks.splice(at, 1);
      void this.doc.deleteObject(key, at);
    };
    const kind = this.random.below(3);
    const previous = blocks[index - 1];
    if (kind === 0 && previous) {
      const offset = sentencesOf(previous).join("").length;
      const runs = block.text ?? [];
      const target = { key, index: index - 1, block: previous };
      if (runs.length > 0) this.change(target, [{ retain: offset }, ...runs]);
      const comments = union(previous.comments ?? [], block.comments ?? []);
      if (comments.length > (previous.comments?.length ?? 0)) this.update(target, { ...previous, comments });
      remove(index);
      this.judge.moved(block.id, previous.id);
      return "join lines";
    }
    const sentences = sentencesOf(block);
    if (kind === 1 && sentences.length > 1) {
      const offset = sentences.slice(0, 1 + this.random.below(sentences.length - 1)).join("").length;
      const tail = RichTextType.apply(block.text ?? [], [{ delete: offset }]) as TextOp[];
      const length = sentences.join("").length - offset;
      this.change({ key, index, block }, [{ retain: offset }, { delete: length }]);
      const id = this.newId();
      this.judge.moved(block.id, id);
      this.insert(key, index + 1, { id, type: "text", text: tail });
      return "split a line";
    }
    const target = this.random.below(blocks.length + 1);
    const id = this.newId();
    this.judge.moved(block.id, id);
    this.insert(key, target, { ...structuredClone(block), id });
    remove(target <= index ? index + 1 : index);
    return "move a line";
  }

  private update({ key, index }: Place, block: DocBlock): void {
    this.screen.blocks(key)[index] = block;
    this.doc.updateObject(key, index, block);
    this.screen.showCells();
  }

  private setField(place: Place): string {
    const { heading: _heading, ...plain } = place.block;
    this.update(place, this.random.chance(30) ? plain : { ...plain, heading: 1 + this.random.below(3) });
    return "set field";
  }

  private convert({ key, index, block: { id, type, text } }: Place): string {
    const block = type === "list" ? { id, type: "text", text } : { id, type: "list", level: 1, text };
    this.screen.blocks(key)[index] = block;
    void this.doc.replaceObject(key, index, block);
    return "convert";
  }

  /** Whoever changes the table at the same time may keep them. */
  private removeCells(cells: readonly string[]): void {
    const lines = cells.flatMap((cell) => this.screen.blocks(cell));
    this.record((deed) => {
      for (const line of lines) this.judge.deletedBlock({ ...deed, unsure: true }, line);
    });
  }

  private newCells(count: number): string[] {
    return Array.from({ length: count }, () => {
      const cell = this.newId();
      void this.doc.insertRootObject(cell, [this.newBlock()]);
      return cell;
    });
  }

  private insertTable(index: number): string {
    this.insert("blocks", index, {
      id: this.newId(),
      type: "table",
      text: [],
      rows: 1,
      cols: 2,
      colsWidth: [9, 9],
      children: this.newCells(2),
    });
    return "insert table";
  }

  /** New widths, or a new grid of some size in which the first cell may span its row. */
  private changeTable(place: Place, table: TableDocBlock): string {
    const { random } = this;
    if (random.chance(30)) {
      this.update(place, { ...table, colsWidth: Array.from({ length: table.cols }, () => random.below(99)) });
      return "resize table";
    }
    const [rows, cols, isMerged] = [1 + random.below(2), 2 + random.below(2), random.chance(50)];
    const count = rows * cols - (isMerged ? cols - 1 : 0);
    const kept = table.children.slice(random.below(2), count);
    const children = [...kept, ...this.newCells(count - kept.length)];
    const spans = isMerged && { [`${children[0]}_colSpan`]: cols, [`${children[0]}_rowSpan`]: 1 };
    const colsWidth = Array.from({ length: cols }, () => 9);
    this.removeCells(table.children.filter((cell) => !kept.includes(cell)));
    this.update(place, { id: table.id, type: "table", text: [], rows, cols, colsWidth, children, ...spans });
    return "change grid";
  }
}
