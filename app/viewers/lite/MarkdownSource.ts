import { dropRightWhile, isEqual, takeRightWhile } from "es-toolkit";
import {
  doc2markdown,
  docData2TextWithoutTitle,
  type DocBlock,
  type DocData,
  FrontMatter,
  genId,
  getContainerBlocks,
  isPlaceholder,
  markdown2Doc,
  type TextOp,
} from "../../../commons/index.ts";
import { RESOURCE_FOLDER } from "../body/BodyKeeper.ts";
import { adoptIds } from "./adoptIds.ts";
import { carryEdit } from "./carryEdit.ts";

/** A paragraph, list, table or the like as it was written, up to the start of the next. */
interface Passage {
  text: string;
  blocks: DocBlock[];
  /** What stands in it without making a block: definitions of links, comments. */
  unseen: string[];
}

const isListItem = (block: DocBlock | undefined) => block?.type === "list";
const isEmptyLine = ({ type, heading, text }: DocBlock) =>
  type === "text" && !heading && !text?.some((op) => op.insert);

/** A longer text is written anew, its neighbours included: keys would wait while it is compared and read. */
const MAX_CARRIED = 50_000;

/** Text that follows it would become part of it. */
const OPEN_FENCE = /^ {0,3}(`{3,}|~{3,})(?![^]*\n {0,3}\1)/;

/** The note's own files stand as links under their names, and a click on an ordinary link would open a browser. */
function withLinksAsFiles(block: DocBlock): DocBlock {
  const fileOf = ({ insert, attributes }: TextOp) =>
    typeof attributes?.link === "string" && attributes.link.startsWith(RESOURCE_FOLDER)
      ? { src: attributes.link, fileName: insert }
      : undefined;
  const { id, type, text = [], heading, quoted } = block;
  const [first, ...others] = text.map(fileOf);
  if (first && others.length === 0 && type === "text" && !heading && !quoted)
    return { id, type: "embed", embedType: "office", embedData: first };
  if (!first && !others.some(Boolean)) return block;
  const toBox = (op: TextOp) => {
    const file = fileOf(op);
    return file ? { insert: " ", attributes: { box: true, type: "file", id: genId(), text: op.insert, ...file } } : op;
  };
  return { ...block, text: text.map(toBox) };
}

function writeAnew(doc: DocData, blocks: DocBlock[]): string {
  return doc2markdown({ ...doc, blocks }, { keepImageSize: true });
}

const ADDRESS = String.raw`(?:\([^()]*\)|\[[^[\]]*\])`;
const PICTURE = String.raw`!\[[^[\]]*\]${ADDRESS}`;
/** With the link around it. */
const OWN_PICTURE = new RegExp(String.raw`\[${PICTURE}\]${ADDRESS}|${PICTURE}`, "g");
/** Up to the place of its size. One that names a definition has none. */
const BEFORE_SIZE = /^(\[?!\[[^[\]]*\]\([^()]*?)(?:\s+=\d+x\d*)?(?=\))/;
/** As we write it: the block has neither the description nor the link. */
const WRITTEN_PICTURE = /!\[image\]\(([^\s()]+)( =\d+x)?\)/g;

/** The Markdown that we have written, with the signs before a list's items that somebody else uses for them. */
function withMarkersOf(source: string, written: string): string {
  const [bullet = "*"] = /(?<=^[\s>]*)[*+-](?=\s)/m.exec(source) ?? [];
  const [end = "."] = /(?<=^[\s>]*\d+)[.)](?=\s)/m.exec(source) ?? [];
  return written.replace(/(?<=^[ >]*)[*-](?= |$)/gm, bullet).replace(/(?<=^[ >]*\d+)\.(?= |$)/gm, end);
}

/**
 * A Markdown text and the document read from it. The editor's blocks can't hold all that Markdown can say (the text of
 * a picture, HTML, an unknown language of code), so writing keeps each passage that was not edited letter for letter, and
 * of one that was all but the edit.
 */
export class MarkdownSource {
  /** Never change it: it is what later documents are compared with. */
  readonly doc: DocData;
  private readonly frontMatter: FrontMatter;
  /** All below the front matter. */
  private readonly markdown: string;
  private readonly passages: Passage[] = [];
  /** The editor replaces a block's record and never changes it, so each needs to be compared only once. */
  private readonly unchanged = new WeakMap<DocBlock, DocBlock>();
  private readonly byFirstBlock = new Map<string, number>();
  /** By their addresses as we write them. */
  private pictures: Map<string, string> | undefined;

  /**
   * @param titleBlock Goes in front unless the text begins with a heading of level 1.
   * @param older Another state of the text, whose blocks keep their ids.
   */
  constructor(source: string, titleBlock: DocBlock, older?: DocData) {
    this.frontMatter = new FrontMatter(source);
    this.markdown = source.slice(this.frontMatter.text.length);
    /** What stands above the first passage. */
    const lead: Passage = { text: "", blocks: [], unseen: [] };
    const doc = markdown2Doc(this.markdown, {
      onStretch: (text, read) => {
        const blocks = read.map(withLinksAsFiles);
        const isBlank = text.trim() === "";
        if (!isBlank && blocks[0]) {
          const isLed = this.passages.length === 0 && lead.unseen.length > 0;
          return void this.passages.push({
            text: isLed ? lead.text + text : text,
            blocks,
            unseen: lead.unseen.splice(0),
          });
        }
        const last = this.passages.at(-1) ?? lead;
        last.text += text;
        last.blocks.push(...blocks);
        if (!isBlank) last.unseen.push(text.trim());
      },
    });
    for (const id of doc.blocks.flatMap(({ children = [] }) => children)) {
      doc[id] = getContainerBlocks(doc, id)?.map(withLinksAsFiles);
    }
    if (lead.unseen.length > 0) this.passages.push({ ...lead, blocks: [] });
    // Empty lines above the heading are no reason for a second one.
    const blocks = this.passages.flatMap((passage) => passage.blocks);
    const titled = blocks[0]?.heading === 1 ? blocks : [titleBlock, ...blocks];
    this.doc = this.frontMatter.addTo({ ...doc, blocks: titled });
    if (older) {
      adoptIds(this.doc, older);
      // Markdown has none at the end, where somebody is about to write.
      const known = new Set(this.doc.blocks.map(({ id }) => id));
      const last = takeRightWhile(older.blocks, isEmptyLine);
      this.doc.blocks.push(...last.filter(({ id }) => !known.has(id)));
    }
    for (const [number, passage] of this.passages.entries())
      if (passage.blocks[0]) this.byFirstBlock.set(passage.blocks[0].id, number);
  }

  write(doc: DocData): string {
    const [frontMatter, blocks] = this.frontMatter.takeFrom(doc);
    const text = this.writePassages({ ...doc, blocks: blocks.filter((block) => !isPlaceholder(block)) });
    const isOpen = text !== "" && /[^\n]$/.test(frontMatter);
    return frontMatter + (isOpen ? "\n" : "") + text;
  }

  /** What there is to read below the title. */
  textOf(doc: DocData): string {
    const [, blocks] = this.frontMatter.takeFrom(doc);
    return docData2TextWithoutTitle({ ...doc, blocks });
  }

  private writePassages(doc: DocData): string {
    const { blocks } = doc;
    const kept = new Set<Passage>();
    let markdown = "";
    let edited: DocBlock[] = [];
    /** The line breaks that are missing to an empty line after the text so far. */
    let gap = "";
    const append = (text: string, follows: boolean) => {
      markdown += follows ? text : gap + text;
      gap = "\n\n".slice(/\n*$/.exec(text.slice(-2))?.[0].length);
    };
    let previous: number | undefined;
    /** The passages between the last that was kept and the next one are what was edited. */
    let last = -1;
    const appendEdited = (next = this.passages.length) => {
      if (edited.length === 0) return;
      const replaced = this.passages.slice(last + 1, next);
      const text = this.editPassages(doc, edited, last + 1, next);
      if (text === undefined) {
        markdown += gap + this.writeWithPictures(doc, edited);
        gap = "\n\n";
      } else {
        append(text, true);
        for (const passage of replaced) if (passage.unseen.every((unseen) => text.includes(unseen))) kept.add(passage);
        previous = next - 1;
      }
      edited = [];
    };

    for (let index = 0; index < blocks.length;) {
      const number = this.findUnedited(doc, index);
      const passage = this.passages[number];
      if (!passage) {
        edited.push(...blocks.slice(index, ++index));
        previous = undefined;
        continue;
      }
      appendEdited(number);
      append(passage.text, previous === number - 1);
      kept.add(passage);
      previous = last = number;
      index += passage.blocks.length;
    }
    // The editor keeps an empty line at the end, to write in.
    edited = dropRightWhile(edited, isEmptyLine);
    appendEdited();
    for (const passage of this.passages) if (!kept.has(passage)) for (const text of passage.unseen) append(text, false);
    return markdown;
  }

  /**
   * The passages from one number to before another, with the words and blocks that they have now; nothing if that needs
   * more than a few changes, or would be read otherwise beside its neighbours.
   */
  private editPassages(doc: DocData, edited: DocBlock[], from: number, to: number): string | undefined {
    const passages = this.passages.slice(from, to);
    const [before, after] = [this.passages[from - 1], this.passages[to]];
    const source = passages.map(({ text }) => text).join("");
    const length = source.length + (before?.text.length ?? 0) + (after?.text.length ?? 0);
    if (!source || length > MAX_CARRIED) return undefined;
    const blocks = passages.flatMap((passage) => passage.blocks);
    const old = after ? blocks : dropRightWhile(blocks, isEmptyLine);
    const written = this.withPictures(writeAnew(this.doc, old));
    const changed = this.withPictures(writeAnew(doc, edited));
    // The addresses in the definitions below would be taken for those of the text's own links.
    const [unseen] = passages.at(-1)?.unseen ?? [];
    const own = (unseen && source.slice(0, source.lastIndexOf(unseen))) || source;
    const carried = carryEdit(withMarkersOf(own, written), withMarkersOf(own, changed), own);
    if (carried === undefined) return undefined;
    const text = carried + source.slice(own.length);
    const read = this.readPart((before?.text ?? "") + text + (after?.text ?? ""));
    const expected = [...(before?.blocks ?? []), ...edited, ...(after?.blocks ?? [])];
    return writeAnew(read, read.blocks).trimEnd() === writeAnew(doc, expected).trimEnd() ? text : undefined;
  }

  private get definitions(): string[] {
    return this.passages.flatMap(({ unseen }) => unseen.filter((each) => each.startsWith("[")));
  }

  private readPart(markdown: string): DocData {
    return markdown2Doc([...this.definitions, markdown].join("\n\n"), { file: this.markdown });
  }

  private readPictures(): Map<string, string> {
    const pictures = new Map<string, string>();
    const own = this.markdown.match(OWN_PICTURE) ?? [];
    markdown2Doc([...this.definitions, ...own].join("\n\n"), {
      onStretch: (text, blocks) => {
        const [[, address] = []] = writeAnew(this.doc, blocks).matchAll(WRITTEN_PICTURE);
        if (address) pictures.set(address, text.trim());
      },
    });
    return pictures;
  }

  /** Gives each picture back the description and the link that it has in the source. */
  private withPictures(written: string): string {
    if (!written.includes("![image](")) return written;
    this.pictures ??= this.readPictures();
    return written.replace(WRITTEN_PICTURE, (whole, address: string, size = "") => {
      const own = this.pictures?.get(address);
      if (!own || (size && !BEFORE_SIZE.test(own))) return whole;
      return own.replace(BEFORE_SIZE, (_, start: string) => start + size);
    });
  }

  private writeWithPictures(doc: DocData, blocks: DocBlock[]): string {
    const written = writeAnew(doc, blocks);
    const text = this.withPictures(written);
    if (text === written || text.length > MAX_CARRIED) return written;
    const [read, expected] = [this.readPart(text), this.readPart(written)];
    // What looks like a picture may be code.
    return writeAnew(read, read.blocks) === writeAnew(expected, expected.blocks) ? text : written;
  }

  private isSame(block: DocBlock, now: DocBlock | undefined): boolean {
    if (!now) return false;
    if (this.unchanged.get(now) === block) return true;
    if (!isEqual(block, now)) return false;
    this.unchanged.set(now, block);
    return true;
  }

  /** The number of the passage that stands unchanged at this index and would still be read the same there, or -1. */
  private findUnedited(doc: DocData, index: number): number {
    const number = this.byFirstBlock.get(doc.blocks[index]?.id ?? "") ?? -1;
    const passage = this.passages[number];
    if (!passage) return -1;
    const { text, blocks } = passage;
    const isKept = (block: DocBlock, offset: number) =>
      this.isSame(block, doc.blocks[index + offset]) &&
      (block.children ?? []).every((id) => isEqual(this.doc[id], doc[id]));
    if (!blocks.every(isKept)) return -1;

    const [before, after] = [doc.blocks[index - 1], doc.blocks[index + blocks.length]];
    const hasNewBefore = before?.id !== this.passages[number - 1]?.blocks.at(-1)?.id;
    const hasNewAfter = after?.id !== this.passages[number + 1]?.blocks[0]?.id;
    // A new item belongs to the list beside it, and what is indented would be taken for a part of one.
    if (hasNewBefore && isListItem(before) && (isListItem(blocks[0]) || /^\s/.test(text))) return -1;
    if (hasNewAfter && isListItem(after) && isListItem(blocks.at(-1))) return -1;
    return after && OPEN_FENCE.test(text) ? -1 : number;
  }
}
