import type { IImageOptions } from "docx";
import type { DocBlock, DocData, TextOp } from "../doc/DocData.ts";

export type Bytes = Uint8Array | ArrayBuffer;

/** A picture, or one that is drawn finer than it shows: with so many of its pixels for each of the page. */
export type Picture = Bytes | { bytes: Bytes; pixelRatio: number };

/** CSS pixels. A missing size is left to the style. */
type DefaultFontSize = Partial<Record<"normal" | `heading${number}`, number>>;

/** A picture for the header of every page. */
export type BackgroundImageOptions = IImageOptions;

export interface DocxExportOptions {
  appId: string;
  docId: string;
  /** A ".dotx" file, whose styles, headers and footers the document takes. */
  template?: Bytes | null;
  data: DocData;
  /** In lower-case hexadecimal. The stored size of a picture is found by the MD5 of its source. */
  md5: (text: string) => string;
  /** Nothing for a picture that is missing, which is no error. */
  readImage: (appId: string, docId: string, source: string) => Promise<Picture | null | undefined>;
  defaultFontSize?: DefaultFontSize;
  /** A document to write in place of the block. */
  getDocByBlock?: (appId: string, docId: string, block: DocBlock) => Promise<DocData | undefined>;
  /** Runs to write in place of the box. */
  getTextsByBox?: (box: TextOp) => Promise<TextOp[] | undefined>;
}
