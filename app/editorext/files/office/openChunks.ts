// Whole documents within a Word file. Some programs put all that they write into one.
import { escapeRegExp } from "es-toolkit";
import { strFromU8, strToU8, type Unzipped } from "fflate";
import { findAll, isNew, make, parsePart, readLink } from "./packageParts.ts";
import { countUnpacked, unpack } from "./unpack.ts";

/** What its page stands for isn't drawn. */
const LEFT_OUT = `<div class="left-out"></div>`;

const toBytes = (letters: string) => Uint8Array.from(letters, (letter) => letter.charCodeAt(0));

/** @param head Names the way in which the text is written, unless it does so itself. */
function decodeText(bytes: Uint8Array, head = ""): string {
  const [, charset = "utf-8"] = /charset=["']?([\w-]+)/i.exec(head + strFromU8(bytes.subarray(0, 2000), true)) ?? [];
  try {
    return new TextDecoder(charset).decode(bytes);
  } catch {
    // Nobody knows that name.
    return strFromU8(bytes);
  }
}

/** A page as a mail holds it, with its pictures. */
function readMail(mail: string): string {
  const [, boundary = ""] = /boundary="?([^"\r\n;]+)/i.exec(mail) ?? [];
  const parts = mail.split(`--${boundary}`).map((part) => {
    const [head = "", ...body] = part.trimStart().split(/\r?\n\r?\n/);
    const text = body.join("\n\n");
    const type = /content-type:\s*([\w/+.-]+)/i.exec(head)?.[1] ?? "";
    const place = /content-location:\s*(\S+)/i.exec(head)?.[1] ?? "";
    if (/encoding:\s*base64/i.test(head)) return { head, type, place, text: atob(text.replaceAll(/\s/g, "")) };
    const isQuoted = /encoding:\s*quoted/i.test(head);
    const unquote = (_: string, code: string) => String.fromCharCode(Number.parseInt(code, 16));
    const plain = isQuoted ? text.replaceAll(/=\r?\n/g, "").replaceAll(/=([\dA-F]{2})/gi, unquote) : text;
    return { head, type, place, text: plain };
  });
  const page = parts.find(({ type }) => type === "text/html");
  if (!page) return LEFT_OUT;
  const html = decodeText(toBytes(page.text), page.head);
  const pictures = new Map(
    parts
      .filter(({ type, place }) => place && type.startsWith("image/"))
      .map(({ type, place, text }) => [place, `data:${type};base64,${btoa(text)}`]),
  );
  if (pictures.size === 0) return html;
  return html.replaceAll(new RegExp([...pictures.keys()].map(escapeRegExp).join("|"), "g"), (place) => {
    const picture = pictures.get(place) ?? "";
    countUnpacked(picture.length);
    return picture;
  });
}

/** Its text, without what it names in parts of its own. */
function readDocument(bytes: Uint8Array, near: Element): Node[] {
  const files = unpack(bytes, (name) => name === "word/document.xml");
  const part = parsePart(files, "word/document.xml");
  for (const own of part.querySelectorAll(
    "altChunk, blip, imagedata, numPr, sectPr, footnoteReference, endnoteReference",
  ))
    own.remove();
  return [...(part.documentElement.firstElementChild?.childNodes ?? [])].map((node) =>
    near.ownerDocument.importNode(node, true),
  );
}

const readLines = (text: string, near: Element) =>
  text.split(/\r?\n/).map((line) => make(near, "p", make(near, "r", make(near, "t", line))));

/** Leaves pages for the package, which shows them where they stand on their own. */
export function openChunks(part: Document, files: Unzipped, places: Map<string | null, string>): void {
  for (const chunk of findAll(part, "altChunk")) {
    const place = places.get(readLink(chunk, "id")) ?? "";
    const bytes = files[place];
    if (!bytes || !isNew(place)) {
      chunk.remove();
      continue;
    }
    const start = strFromU8(bytes.subarray(0, 1000), true);
    if (start.startsWith("PK")) {
      chunk.replaceWith(...readDocument(bytes, chunk));
      continue;
    }
    let page = decodeText(bytes);
    if (/^\s*(?:MIME-Version|Content-Type):/i.test(start)) page = readMail(strFromU8(bytes, true));
    else if (start.startsWith("{\\rtf")) page = LEFT_OUT;
    else if (!/<[!/?a-z]/i.test(start)) {
      chunk.replaceWith(...readLines(page, chunk));
      continue;
    }
    if (chunk.parentElement?.localName === "body") files[place] = strToU8(page);
    else {
      const lines = page.replaceAll(/<(?:br|\/(?:div|h\d|li|p|tr))\b/gi, "\n$&");
      chunk.replaceWith(...readLines(new DOMParser().parseFromString(lines, "text/html").body.textContent, chunk));
    }
  }
}
