// A document inside the HTML of the clipboard, so that a reader who only gets the HTML still has it to the letter.
import { Logger, toErrorMessage } from "../../base/index.ts";
import type { DocData } from "../doc/DocData.ts";
import { fromBase64, toBase64URL } from "../support/base64.ts";
import { parseForeignDoc } from "./parseForeignDoc.ts";

/** The clipboard type that holds the document's JSON as it is. */
export const CLIPBOARD_DOC_TYPE = "text/orv-editor-doc";

const START_MARK = "orv-editor-doc::";
const END_MARK = "::orv-editor-doc";

/**
 * Stands at the very start of the HTML, with nothing between it and the selection's markup.
 * @param element Firefox leaves out those that it doesn't know where a page writes without a copy event.
 */
export function createEnvelopePrefix(doc: DocData, element: "orv-editor-doc" | "span" = "orv-editor-doc"): string {
  const source = START_MARK + toBase64URL(JSON.stringify(doc)) + END_MARK;
  return `<meta charset="utf-8"><${element} data-source="${source}" />`;
}

/** The document that the HTML carries; nothing when there is none, or none that is sound. */
export function getDocFromHtml(html: string): DocData | undefined {
  const start = html.indexOf(START_MARK);
  const end = start < 0 ? -1 : html.indexOf(END_MARK, start + START_MARK.length);
  if (end < 0) return undefined;
  const encoded = html.slice(start + START_MARK.length, end);
  try {
    return parseForeignDoc(fromBase64(encoded));
  } catch (error) {
    // Only the beginning: the rest may be megabytes of somebody's note.
    Logger.error(`invalid doc data: ${toErrorMessage(error)}, ${encoded.slice(0, 40)}`);
    return undefined;
  }
}
