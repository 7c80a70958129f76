import { assert, type BlockFields, type DocBlock } from "../../../commons/index.ts";
import { RichTextDocument } from "./RichTextDocument.ts";

/** A block as the editor holds it: the stored record, with its text as a `RichTextDocument`. */
export interface BlockData extends BlockFields {
  text?: RichTextDocument;
}

/** The stored form. A block without text comes back as the same object. */
export function blockDataToDocBlock(data: BlockData): DocBlock {
  if (!data.text) return data as DocBlock;
  const { text, ...fields } = data;
  assert(text instanceof RichTextDocument, "the text of block data must be a RichTextDocument");
  return { text: text.toOps(), ...fields };
}

export const blockData2DocBlock = blockDataToDocBlock;

/** The form in memory. It shares runs and field values with the stored block: copy before changing them. */
export function docData2BlockData(block: DocBlock): BlockData {
  if (!block.text) return block as BlockData;
  const { text, ...fields } = block;
  assert(Array.isArray(text), "the text of a stored block must be a list");
  return { text: new RichTextDocument(text), ...fields };
}
