import { isUndrawnPicture } from "../../../../base/index.ts";
import { post, query } from "./host.ts";
import { pasteRows } from "./outlineClipboard.ts";
import { exec, PASSING_MARKS, sanitize, toHtml } from "./pageDom.ts";
import type { KeyedPicture } from "./protocol.ts";

const readerType = query.get("readerType");
const ownFolder = new URL(".", location.href).href;

/** Clipboards put line breaks around what was copied, which would become blanks or a line of their own. */
function removeOuterLineBreaks({ firstChild, lastChild }: DocumentFragment): void {
  for (const node of [firstChild, lastChild])
    if (node instanceof Text && node.data.includes("\n") && !node.data.trim()) node.remove();
}

/** The note's own pictures keep their path; all others are fetched and stored with it. */
function adoptPictures(fragment: DocumentFragment): KeyedPicture[] {
  return [...fragment.querySelectorAll("img[src]")].flatMap((picture) => {
    const src = picture.getAttribute("src") ?? "";
    picture.removeAttribute("srcset");
    if (src.startsWith(ownFolder)) picture.setAttribute("src", src.slice(ownFolder.length));
    if (src.startsWith(ownFolder) || !/^(https?|data):/.test(src)) return [];
    const key = crypto.randomUUID();
    picture.setAttribute(PASSING_MARKS.upload, key);
    return { key, src };
  });
}

export function getPictureFiles(data: DataTransfer | null): File[] {
  return [...(data?.files ?? [])].filter(({ name, type }) => type.startsWith("image/") || isUndrawnPicture(name));
}

/** Inserts at the caret the richest form that this kind of note can hold. */
export function insertTransfer(data: DataTransfer): void {
  const [html, text, files] = [data.getData("text/html"), data.getData("text/plain"), getPictureFiles(data)];
  // Office programs add a picture of the text that they copy.
  if (files.length > 0 && !(html && text)) return post("NoteUploadImages", files);
  if (readerType === "outline") return pasteRows(data);
  const insertText = () => exec("insertText", text.replace(/\r\n?/g, "\n"));
  // Markdown is text.
  if (!html || (readerType === "markdown" && text)) return insertText();
  const fragment = sanitize(html);
  // A copied link to a note is markup without words.
  if (text.trim() && !fragment.textContent.trim() && !fragment.querySelector(":not(span)")) return insertText();
  removeOuterLineBreaks(fragment);
  const pictures = adoptPictures(fragment);
  exec("insertHTML", toHtml(fragment));
  if (pictures.length > 0) post("NoteUploadImagesBySrc", pictures);
}

/** For a paste from a menu, which raises no event. */
export async function readClipboard(): Promise<DataTransfer> {
  const data = new DataTransfer();
  for (const item of await navigator.clipboard.read()) {
    for (const type of item.types) {
      const blob = await item.getType(type);
      if (type.startsWith("text/")) data.setData(type, await blob.text());
      else data.items.add(new File([blob], type.replace("/", "."), { type }));
    }
  }
  return data;
}
