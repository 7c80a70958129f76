import { omitBy } from "es-toolkit";
import { assert, type DocBlock, type DocData, RichTextType, type TextOp } from "../../../commons/index.ts";
import { type PageLookups, processOps } from "../ot/processOps.ts";
import type { OpRecord, VersionUser } from "../ot/service/records.ts";
import { withoutRepeatedLetter } from "../text/repeatedLetter.ts";
import { RichTextDocument } from "../text/RichTextDocument.ts";
import { MarkedText } from "./MarkedText.ts";

const NOBODY: VersionUser = { userId: "", displayName: "" };

export interface MarkedBlock {
  /** Its `text` is out of date where there is a marked one. */
  block: DocBlock;
  container: MarkedContainer;
  /** Only for a text that has changed. */
  text?: MarkedText;
  insertedBy?: VersionUser;
  deletedBy?: VersionUser;
  isUpdated?: boolean;
}

interface MarkedContainer {
  /** What operations address. */
  present: MarkedBlock[];
  /** With the deleted blocks in their places. */
  shown: MarkedBlock[];
}

/** A document with recorded operations laid over it: it keeps all that they delete, and who did what. */
export class MarkedDoc {
  private readonly containers = new Map<string, MarkedContainer>();
  private readonly lookups: PageLookups<MarkedContainer, MarkedBlock> = {
    getContainer: (key) => this.containers.get(key) ?? null,
    getBlock: blockAt,
    getParentContainer: (marked) => marked.container,
    getBlockIndex: (marked) => marked.container.present.indexOf(marked),
  };

  constructor(private readonly base: DocData) {
    for (const [key, blocks] of Object.entries(base)) {
      if (Array.isArray(blocks)) this.addContainer(key, blocks as DocBlock[]);
    }
  }

  get blocks(): MarkedBlock[] {
    return [...this.containers.values()].flatMap(({ shown }) => shown);
  }

  /** With the deleted blocks, and unfolded: a folded heading would hide changes. */
  toDoc(): DocData {
    const toBlock = ({ block, text }: MarkedBlock): DocBlock => {
      const { headingCollapsed: _folded, ...fields } = block;
      return text ? { ...fields, text: text.present } : fields;
    };
    const lists = [...this.containers].map(([key, { shown }]) => [key, shown.map(toBlock)]);
    return { ...this.base, ...(Object.fromEntries(lists) as Record<string, DocBlock[]>) };
  }

  /** Answers the blocks that it touched, and whether it changed anything but their texts. */
  apply({ op = null, meta }: OpRecord): { touched: MarkedBlock[]; isTextOnly: boolean } {
    const author = meta?.createdBy ?? NOBODY;
    const result = { touched: [] as MarkedBlock[], isTextOnly: true };
    const touch = (marked: MarkedBlock, isText = false) => {
      result.touched.push(marked);
      result.isTextOnly &&= isText;
      return marked;
    };
    const ignore = () => {};
    processOps(this.lookups, op, {
      onInsertBlocks(container, index, blocks) {
        blocks.forEach((block, offset) => touch(insertBlock(container, index + offset, block, author)));
      },
      onDeleteBlocks(container, indexes) {
        for (const index of indexes) deleteBlock(touch(blockAt(container, index)), index, author);
      },
      onUpdateBlockText(container, index, change) {
        const text = textOf(touch(blockAt(container, index), true));
        text.apply(withoutRepeatedLetter(new RichTextDocument(text.present), change).ops, author);
      },
      onUpdateBlockData(container, index, fields) {
        const marked = touch(blockAt(container, index));
        if (Array.isArray(fields.text)) replaceText(marked, fields.text as TextOp[], author);
        marked.block = omitBy({ ...marked.block, ...fields }, (value) => value === undefined) as DocBlock;
        marked.isUpdated = true;
      },
      onCreateContainer: (key, blocks) => this.addContainer(key, blocks),
      onDeleteContainer: ignore,
      onUpdateComment: ignore,
      onUpdateCommentText: ignore,
      onDeleteComment: ignore,
    });
    return result;
  }

  private addContainer(key: string, blocks: DocBlock[]): void {
    const container: MarkedContainer = { present: [], shown: [] };
    container.present = blocks.map((block) => ({ block, container }));
    container.shown = [...container.present];
    this.containers.set(key, container);
  }
}

function blockAt({ present }: MarkedContainer, index: number): MarkedBlock {
  const marked = present[index];
  assert(marked, `no block at index ${index}`);
  return marked;
}

function textOf(marked: MarkedBlock): MarkedText {
  return (marked.text ??= new MarkedText(marked.block.text ?? []));
}

function replaceText(marked: MarkedBlock, text: TextOp[], author: VersionUser): void {
  textOf(marked).apply(RichTextType.diff(textOf(marked).present, text), author);
}

function insertBlock(container: MarkedContainer, index: number, block: DocBlock, author: VersionUser): MarkedBlock {
  const { present, shown } = container;
  // A deletion that is taken back is no change.
  const returningAt = shown.findIndex((other) => other.deletedBy && other.block.id === block.id);
  const [returning] = returningAt < 0 ? [] : shown.splice(returningAt, 1);
  const text = block.text && new MarkedText(block.text, author);
  const marked = returning ?? { block, container, text, insertedBy: author };
  if (returning) {
    if (block.text) replaceText(returning, block.text, author);
    Object.assign(returning, { block, deletedBy: undefined });
  }
  const before = present[index - 1];
  shown.splice(before ? shown.indexOf(before) + 1 : 0, 0, marked);
  present.splice(index, 0, marked);
  return marked;
}

function deleteBlock(marked: MarkedBlock, index: number, author: VersionUser): void {
  const { present, shown } = marked.container;
  present.splice(index, 1);
  if (marked.insertedBy) shown.splice(shown.indexOf(marked), 1);
  else marked.deletedBy = author;
}
