import { unzipSync, zipSync } from "fflate";
import { type DocData, text2doc } from "../../commons/index.ts";
import { MAX_NOTE_LENGTH } from "../editing/maxNoteLength.ts";
import { ApiError } from "../http/ApiError.ts";
import { describeWordParts } from "./describeWordParts.ts";
import { type StorePicture, WordConverter, type WordDocument } from "./WordConverter.ts";

/** A small package can unpack to more than the machine's memory. */
const MAX_UNPACKED_BYTES = 100_000_000;

function isZip(bytes: Buffer): boolean {
  return bytes.toString("latin1", 0, 2) === "PK";
}

/**
 * The same package, unpacked and prepared. It names the sizes of its files itself: no more than that comes out here, whatever is in
 * it, so that the reader after us gets no surprise.
 */
function unpack(bytes: Buffer): Buffer {
  let unpackedBytes = 0;
  const files = unzipSync(bytes, {
    filter({ size, originalSize }) {
      // Of a file that isn't compressed only the first size is kept to.
      unpackedBytes += Math.max(size, originalSize);
      if (unpackedBytes > MAX_UNPACKED_BYTES) throw ApiError.tooLarge("The file");
      return true;
    },
  });
  return Buffer.from(zipSync(describeWordParts(files), { level: 0 }));
}

async function parseDocx(bytes: Buffer): Promise<WordDocument> {
  const buffer = unpack(bytes);
  const { default: mammoth } = await import("mammoth");
  return new Promise((resolve, reject) => {
    // Only the parsed tree is wanted, so the package is left with nothing to turn into HTML.
    const transformDocument = (document: WordDocument) => {
      resolve(document);
      return { ...document, children: [] };
    };
    mammoth.convertToHtml({ buffer }, { transformDocument, externalFileAccess: false }).catch(reject);
  });
}

/** The package's types leave the option out. */
type ReadText = (options: { filterUnicode: boolean; includeBody?: boolean }) => string;
type WordTexts = Record<"getBody" | "getTextboxes" | "getFootnotes" | "getEndnotes", ReadText>;

/** The package writes an optional hyphen as "undefined", and leaves a fixed one as a control character. */
async function importExtractor() {
  const { default: filters } = await import("word-extractor/lib/filters.js");
  const { clean } = filters;
  // Its reader takes the function over when it is loaded.
  filters.clean = (text) => clean(text.replaceAll("\u001f", "").replaceAll("\u001e", "\u2011"));
  return import("word-extractor").finally(() => (filters.clean = clean));
}

/** Of the binary format before 2007 only the text is read. What stands beside the body follows it. */
async function readDocText(bytes: Buffer): Promise<string> {
  const { default: WordExtractor } = await importExtractor();
  const document: WordTexts = await new WordExtractor().extract(bytes);
  // By default it makes typewriter's signs of quotation marks and dashes.
  const asWritten = { filterUnicode: false };
  const texts = [
    document.getBody(asWritten),
    document.getTextboxes(asWritten),
    document.getFootnotes(asWritten),
    document.getEndnotes(asWritten),
  ];
  return texts
    .map((text) => text.trimEnd())
    .filter(Boolean)
    .join("\n");
}

/** The file's content as a note under that title. The bytes tell its format, whatever its name says. */
export async function readWordFile(bytes: Buffer, title: string, storePicture: StorePicture): Promise<DocData> {
  const content = await (isZip(bytes) ? parseDocx(bytes) : readDocText(bytes)).catch((error: unknown) => {
    throw error instanceof ApiError ? error : ApiError.invalid("The file is no Word document that can be read");
  });
  const data =
    typeof content === "string"
      ? text2doc(content, title)
      : await new WordConverter(storePicture).convert(content, title);
  if (JSON.stringify(data).length > MAX_NOTE_LENGTH) throw ApiError.tooLarge("The text");
  return data;
}
