import { createEnvelopePrefix, genId } from "../../commons/index.ts";
import { logFailure } from "../store/logFailure.ts";

/** Writes one clipboard item with both forms. Returns at once; a failure is logged. */
export function setClipboard(html: string, plainText: string): void {
  const item = new ClipboardItem({
    "text/plain": new Blob([plainText], { type: "text/plain" }),
    "text/html": new Blob([html], { type: "text/html" }),
  });
  logFailure(navigator.clipboard.write([item]), "copy fail");
}

/** Pasted into a note, these become links to the notes, one per line; pasted elsewhere, their names. */
export function copyInnerLinkToClipboard(links: readonly { name: string; linkId: string }[]): void {
  const blocks = links.map(({ name, linkId }) => ({
    id: genId(),
    type: "text",
    text: [{ insert: " ", attributes: { box: true, id: genId(), linkId, name, type: "wiki-link" } }],
  }));
  setClipboard(createEnvelopePrefix({ blocks, meta: {}, comments: {} }), links.map(({ name }) => name).join("\n"));
}
