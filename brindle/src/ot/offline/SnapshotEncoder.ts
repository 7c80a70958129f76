import type { DocBlock, DocData } from "../../../../commons/index.ts";

const BLOCKS_PER_PIECE = 64;

const utf8 = new TextEncoder();
const COMMA = utf8.encode(",");

/** Neighbouring root blocks and their JSON text, without the brackets. */
interface Piece {
  blocks: readonly DocBlock[];
  bytes: Uint8Array;
}

function join(parts: readonly Uint8Array[]): ArrayBuffer {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined.buffer;
}

/**
 * Turns the successive states of one document into the UTF-8 of their JSON text. An edit leaves all other blocks the
 * very same objects, so their bytes are kept from the last time and only copied.
 */
export class SnapshotEncoder {
  /** By their first block. */
  private pieces = new Map<DocBlock | undefined, Piece>();

  encode({ blocks, ...others }: DocData): ArrayBuffer {
    const pieces: Piece[] = [];
    for (let start = 0; start < blocks.length;) {
      const piece = this.getPiece(blocks, start);
      pieces.push(piece);
      start += piece.blocks.length;
    }
    this.pieces = new Map(pieces.map((piece) => [piece.blocks[0], piece]));

    const rest = JSON.stringify(others).slice(1);
    return join([
      utf8.encode('{"blocks":['),
      ...pieces.flatMap(({ bytes }) => [COMMA, bytes]).slice(1),
      utf8.encode(rest === "}" ? "]}" : `],${rest}`),
    ]);
  }

  private getPiece(blocks: readonly DocBlock[], start: number): Piece {
    const known = this.pieces.get(blocks[start]);
    if (known?.blocks.every((block, index) => block === blocks[start + index])) return known;
    // Ending where a known piece begins keeps an inserted or deleted block from shifting all that follow.
    const last = Math.min(start + BLOCKS_PER_PIECE, blocks.length);
    let end = start + 1;
    while (end < last && !this.pieces.has(blocks[end])) end++;
    const run = blocks.slice(start, end);
    return { blocks: run, bytes: utf8.encode(JSON.stringify(run).slice(1, -1)) };
  }
}
