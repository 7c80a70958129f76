import {
  CellGrid,
  dropLostContainers,
  enumAllBlocks,
  isTableDocBlock,
  threadsOfBlock,
  type DocBlock,
  type DocData,
} from "../../../commons/index.ts";
import { createSentence, sentencesIn, sentencesOf, textOf } from "./sentencesOf.ts";

/** Something that a person did. It is `unsure` when their page was killed right after it. */
export interface Deed {
  userId: string;
  time: number;
  /** Of the document that the person saw; see `Judge.epoch`. */
  epoch: number;
  unsure?: boolean;
  /** Their window was closed right after it. */
  isLast?: boolean;
}

interface Sentence {
  typed: Deed;
  blockId: string;
  /** What stood next to it on the typist's screen. */
  before?: string;
  after?: string;
  deletions: Deed[];
}

/** A document that a person's device has kept for them when the note went on without it. */
export interface KeptDoc {
  userId: string;
  data: DocData;
}

/** What people see. The cells of a deleted table stay in the document. */
function allBlocks(doc: DocData): DocBlock[] {
  const blocks: DocBlock[] = [];
  enumAllBlocks(dropLostContainers(doc), (_doc, _id, _type, block) => blocks.push(block));
  return blocks;
}

function allSentences(doc: DocData): string[] {
  return allBlocks(doc).flatMap(sentencesOf);
}

/**
 * Keeps the list of what people typed and deleted, and holds the final note against it: every sentence that nobody has
 * deleted is there, or in a note set aside for its writer. It knows no operations.
 */
export class Judge {
  /** Counts restored versions; it travels in the note's `meta`. */
  epoch = 0;
  /** People whose edits the service has turned down or forgotten. What they had deleted may be back. */
  readonly overruled = new Set<string>();
  private count = 0;
  private sentences = new Map<string, Sentence>();
  private readonly comments: { made: Deed; id: string; text: string }[] = [];
  /** They stood twice in the version to which somebody has gone back, as a moved line does for a moment. */
  private doubled = new Set<string>();
  /** They go with their line, which need not be the one with their words. */
  private readonly deletedThreads = new Set<string>();
  /** By the line from which something was put into it, as by who moves, joins or splits lines. */
  private readonly nextLines = new Map<string, string[]>();
  /** What those who deleted a block saw in it, by its id. */
  private deletedBlocks = new Map<string, string[][]>();

  /** @param followsLines False where lines are moved, joined and split: then a sentence only has to be there. */
  constructor(private readonly followsLines = true) {}

  newSentence(): string {
    return createSentence(++this.count);
  }

  typed(deed: Deed, text: string, blockId: string, before?: string, after?: string): void {
    this.sentences.set(text, { typed: deed, blockId, before, after, deletions: [] });
  }

  deleted(deed: Deed, text: string): void {
    const sentence = this.sentences.get(text);
    if (sentence && sentence.typed.epoch <= deed.epoch) sentence.deletions.push(deed);
  }

  commented(made: Deed, id: string, text: string): void {
    this.comments.push({ made, id, text });
  }

  deletedBlock(deed: Deed, block: DocBlock): void {
    const seen = sentencesOf(block);
    for (const text of seen) this.deleted(deed, text);
    for (const thread of threadsOfBlock(block)) this.deletedThreads.add(String(thread));
    if (deed.epoch < this.epoch) return;
    this.deletedBlocks.set(block.id, [...(this.deletedBlocks.get(block.id) ?? []), seen]);
  }

  /** A line, or a part of it, now stands in another. */
  moved(from: string, to: string): void {
    this.nextLines.set(from, [...(this.nextLines.get(from) ?? []), to]);
  }

  /** Somebody has gone back to `doc`. What the service had until then can be found in the note's `history`. */
  restored(doc: DocData, history: unknown): void {
    this.epoch++;
    this.deletedBlocks = new Map();
    for (const text of sentencesIn(history)) this.sentences.delete(text);
    const typed = { userId: "", time: 0, epoch: this.epoch };
    this.doubled = new Set();
    for (const block of allBlocks(doc))
      for (const text of sentencesOf(block)) {
        if (this.sentences.has(text)) this.doubled.add(text);
        this.typed(typed, text, block.id);
      }
  }

  /**
   * Whether its line was deleted by somebody who had not seen it, or went with its table. Then it stands in a new line, or
   * in two when two pages had to save it, and a deletion may miss it there.
   */
  private wasSaved(text: string, present: readonly DocBlock[]): boolean {
    const lines = new Set([this.sentences.get(text)?.blockId ?? ""]);
    // It grows as it is read.
    for (const line of lines) for (const next of this.nextLines.get(line) ?? []) lines.add(next);
    const deletions = [...lines].flatMap((line) => this.deletedBlocks.get(line) ?? []);
    return deletions.some((seen) => !seen.includes(text)) || !present.some(({ id }) => lines.has(id));
  }

  /**
   * What is wrong with the note.
   * @param outsiders They can't open it any more, so others keep what a backup lacks of their words.
   */
  findFaults(doc: DocData, keptDocs: readonly KeptDoc[], outsiders: ReadonlySet<string>): string[] {
    const faults: string[] = [];
    const keeps = (keeperId: string, { userId }: Deed) => keeperId === userId || outsiders.has(userId);
    const kept = keptDocs.map(({ userId, data }) => ({ userId, sentences: new Set(allSentences(data)) }));
    const places = new Map<string, { blockId: string; index: number }>();
    const blocks = allBlocks(doc);
    if (new Set(blocks.map((block) => block.id)).size < blocks.length) faults.push("a block is there twice");
    for (const block of blocks) {
      if (sentencesOf(block).join("") !== textOf(block)) faults.push(`sentences are torn apart: ${textOf(block)}`);
      sentencesOf(block).forEach((text, index) => {
        const mayBeDoubled = this.doubled.has(text) || this.wasSaved(text, blocks);
        if (places.has(text) && !mayBeDoubled) faults.push(`${text} is doubled`);
        if (this.sentences.get(text)?.typed.epoch !== this.epoch)
          faults.push(`${text} does not belong to this version`);
        places.set(text, { blockId: block.id, index });
      });
      if (isTableDocBlock(block)) faults.push(...findTableFaults(block));
    }

    for (const [text, { typed, blockId, before, after, deletions }] of this.sentences) {
      const place = places.get(text);
      if (!place) {
        // Whoever deletes a line brings others' words out of it, and may be turned down before they have got there.
        const isKept = kept.some(
          ({ userId, sentences }) => sentences.has(text) && (keeps(userId, typed) || this.wasSaved(text, blocks)),
        );
        if (!typed.unsure && !isKept && deletions.length === 0) faults.push(`${text} is lost`);
        continue;
      }
      if (!this.followsLines) continue;
      if (this.wasSaved(text, blocks)) continue;
      const isGivenUp = ({ userId, isLast }: Deed) =>
        isLast && kept.some((doc) => doc.userId === userId && !doc.sentences.has(text));
      const mayBeVain = (deed: Deed) => deed.unsure || this.overruled.has(deed.userId) || isGivenUp(deed);
      if (deletions.length > 0 && deletions.every(mayBeVain)) continue;
      if (deletions.length > 0) faults.push(`${text} has come back`);
      const indexOf = (neighbour = "") => {
        const other = places.get(neighbour);
        return other?.blockId === blockId ? other.index : undefined;
      };
      const isInOrder = (indexOf(before) ?? -1) < place.index && place.index < (indexOf(after) ?? Infinity);
      if (place.blockId !== blockId || !isInOrder) faults.push(`${text} is misplaced`);
    }
    return [...faults, ...this.findLostComments(doc, keptDocs, keeps)];
  }

  /** A comment on words that nobody has deleted is shown, and marks them as long as they stay in their line. */
  private findLostComments(
    doc: DocData,
    keptDocs: readonly KeptDoc[],
    keeps: (keeperId: string, made: Deed) => boolean,
  ): string[] {
    const blocks = allBlocks(doc);
    const shown = new Set(blocks.flatMap(threadsOfBlock));
    return this.comments.flatMap(({ made, id, text }) => {
      // Its words alone are left when nobody has the document any more to which a closed window had added it.
      const isSaidIn = (data: DocData) => data.comments[id] || allBlocks(data).some((block) => textOf(block) === id);
      const isKept = keptDocs.some(({ userId, data }) => keeps(userId, made) && isSaidIn(data));
      const isDeleted = this.deletedThreads.has(id) || this.sentences.get(text)?.deletions.length !== 0;
      if (made.unsure || made.epoch < this.epoch || isKept || isDeleted) return [];
      const runs = blocks
        .flatMap((block) => block.text ?? [])
        .filter((run) => sentencesOf({ id: "", type: "text", text: [run] }).includes(text));
      const mayHaveMoved = !this.followsLines || this.wasSaved(text, blocks);
      const isMarked = mayHaveMoved || runs.every(({ attributes }) => attributes?.[`comment-${id}`]);
      return doc.comments[id] && shown.has(id) && isMarked ? [] : [`the comment ${id} on ${text} is lost`];
    });
  }
}

function findTableFaults(
  table: Parameters<typeof isTableDocBlock>[0] & ConstructorParameters<typeof CellGrid>[0],
): string[] {
  try {
    const { colCount } = new CellGrid(table);
    return (table.colsWidth as number[]).length === colCount
      ? []
      : [`the widths of ${table.id} do not match its columns`];
  } catch {
    return [`the grid of ${table.id} is broken: ${JSON.stringify(table)}`];
  }
}
