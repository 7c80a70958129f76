import { range } from "es-toolkit";
import { expect, test } from "vitest";
import {
  composeOps,
  deleteBlockOp,
  editTextOp,
  genId,
  insertBlockOp,
  toPlainText,
  type DocBlock,
} from "../../../../commons/index.ts";
import { Service, Writer } from "../testing/Writer.ts";

const WORD_LENGTH = 6;

const textOf = ({ text }: DocBlock) => toPlainText(text ?? []);

/** Types words letter by letter, each behind a line's first word. Nothing else in the note is in capitals. */
class Typist extends Writer {
  readonly words: string[] = [];

  type(below: (bound: number) => number): void {
    const { blocks } = this.doc;
    const word = this.words.at(-1);
    const place = word ? blocks.findIndex((block) => textOf(block).includes(word)) : -1;
    const text = place < 0 ? "" : textOf(blocks[place] as DocBlock);
    const letter = String.fromCharCode(65 + below(26));
    if (!word || word.length === WORD_LENGTH || place < 0) {
      const line = below(blocks.length);
      const first = String.fromCharCode(0xc0 + this.words.length);
      this.words.push(first);
      const at = textOf(blocks[line] as DocBlock).indexOf(" ");
      return this.submit(editTextOp("blocks", line, [{ retain: at }, { insert: ` ${first}` }]));
    }
    this.words[this.words.length - 1] = word + letter;
    return this.submit(editTextOp("blocks", place, [{ retain: text.indexOf(word) + word.length }, { insert: letter }]));
  }
}

test("a word that is typed letter by letter stays whole while others move its line", () => {
  for (const seed of range(1, 300)) {
    let state = seed * 48_271;
    const below = (bound: number) => (state = (state * 48_271) % 0x7fffffff) % bound;
    const texts = ["one alpha", "two beta", "three gamma"];
    const blocks = texts.map((insert, index) => ({ id: `_${index}`, type: "text", text: [{ insert }] }));
    const note = new Service({ blocks, comments: {} });
    const typist = new Typist(note, "ann");
    const movers = ["bob", "carl"].map((name) => new Writer(note, name));
    const people = [typist, ...movers];
    for (let step = 0; step < 40; step++) {
      const person = people[below(3)] as Writer;
      const kind = below(7);
      if (kind > 4) person.receive();
      else if (kind > 2) person.send();
      else if (person === typist) typist.type(below);
      else if (below(2) === 0) move(person, below(3), below(3));
    }
    for (const person of [...people, ...people, ...people, ...people]) {
      person.receive();
      person.send();
    }
    const text = note.data.blocks.map(textOf).join("|");
    expect(
      typist.words.filter((word) => !text.includes(word)),
      `torn with seed ${seed}: ${text}`,
    ).toEqual([]);
    const letters = [...texts, ...typist.words.map((word) => ` ${word}`)].join("");
    expect(text.replaceAll("|", ""), `letters of seed ${seed}: ${text}`).toHaveLength(letters.length);
  }
});

function move(person: Writer, from: number, to: number): void {
  const block = person.doc.blocks[from];
  if (!block || from === to) return;
  person.submit(composeOps([deleteBlockOp("blocks", from), insertBlockOp("blocks", to, { ...block, id: genId() })]));
}
