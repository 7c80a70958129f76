import { createEnvelopePrefix, type DocData, genId, getDocFromHtml } from "../../commons/index.ts";
import type { DocEntity } from "../../sdk/index.ts";
import { extractNoteTitle } from "../store/notes/noteKinds.ts";
import { formatText } from "../texts/intl.ts";
import { logFailure } from "../uikit/notices/logFailure.ts";
import { toast, toastOnError } from "../uikit/notices/toast.ts";

/** Writes one clipboard item with both forms. Returns at once; a failure is logged. */
export function setClipboard(html: string, plainText: string): void {
  const item = new ClipboardItem({
    "text/plain": new Blob([plainText], { type: "text/plain" }),
    "text/html": new Blob([html], { type: "text/html" }),
  });
  logFailure(navigator.clipboard.write([item]), "copy fail");
}

/** Copies plain text, and tells the user whether that has worked. */
export function copyText(text: string): void {
  const copy = async () => {
    await navigator.clipboard.writeText(text);
    void toast.success(formatText("setting.copySuccess"));
  };
  toastOnError(copy());
}

/** Pasted into a note, these become links to the notes, one per line; pasted elsewhere, their names. */
export function copyInnerLinkToClipboard(notes: readonly DocEntity[]): void {
  const links = notes.map((note) => ({ name: extractNoteTitle(note), linkId: note.docGuid }));
  const blocks = links.map(({ name, linkId }) => ({
    id: genId(),
    type: "text",
    text: [{ insert: " ", attributes: { box: true, id: genId(), linkId, name, type: "wiki-link" } }],
  }));
  setClipboard(
    createEnvelopePrefix({ blocks, meta: {}, comments: {} }, "span"),
    links.map(({ name }) => name).join("\n"),
  );
}

/** Pasted into a note, these become their titles with a link, one per line; pasted elsewhere, their addresses. */
export function setLinkClipboard(links: readonly { title: string; url: string }[]): void {
  // Built directly: by way of Markdown, a bracket or an asterisk in a title would break the link.
  const blocks = links.map(({ title, url }) => ({
    id: genId(),
    type: "text",
    text: [{ insert: title || url, attributes: { link: url } }],
  }));
  setClipboard(
    createEnvelopePrefix({ blocks, meta: {}, comments: {} }, "span"),
    links.map(({ url }) => url).join("\n"),
  );
}

/** The empty text when the clipboard holds no HTML. */
export async function readHtmlFromClipboard(): Promise<string> {
  const item = (await navigator.clipboard.read()).find(({ types }) => types.includes("text/html"));
  return item ? (await item.getType("text/html")).text() : "";
}

export async function readDocFromClipboard(): Promise<DocData | null> {
  return getDocFromHtml(await readHtmlFromClipboard()) ?? null;
}
