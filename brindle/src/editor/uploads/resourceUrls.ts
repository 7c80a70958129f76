// Between the resource names that a document stores and the addresses from which they load.
import { toDrawableAddress } from "../../../../base/index.ts";
import { assert, dropLostContainers, enumAllBlocks, isEmbedDocBlock } from "../../../../commons/index.ts";
import { EMBED_TYPE, isReservedMediaSrc } from "../../interface/enums.ts";
import { getFileName } from "../../plugins/embeds/image/Picture.ts";
import type { Editor } from "../Editor.ts";

export interface NoteImage {
  src: string;
  /** Of its block. */
  id: string;
  /** As it came into the note; "" when nobody knows. */
  fileName: string;
}

const ABSOLUTE_SOURCE = /^(https?|file|data|blob):/;
/** Half a character, left where a program cut a long file name. No address can hold it. */
const HALF_CHARACTER = /\p{Surrogate}/gu;

function resourcePrefix(editor: Editor): string {
  return `${editor.apiServer()}/resources/`;
}

/** Of a list the first name counts. `withToken` makes an address that also loads outside this page. */
export function buildResourceUrl(
  editor: Editor,
  source: string | readonly string[],
  fileName?: string | null,
  options?: { withToken?: boolean },
): string {
  const name = typeof source === "string" ? source : (source[0] ?? "");
  if (isReservedMediaSrc(name) || ABSOLUTE_SOURCE.test(name)) return toDrawableAddress(name);
  const { onBuildResourceUrl } = editor.callbacks;
  if (editor.isLocal() && onBuildResourceUrl) return onBuildResourceUrl(editor, name, fileName ?? undefined);

  const token = options?.withToken ? getResourceToken(editor) : null;
  const shownName = fileName && encodeURIComponent(fileName.replaceAll(HALF_CHARACTER, "\ufffd"));
  const query = [token && `token=${token}`, shownName && `fileName=${shownName}`].filter(Boolean).join("&");
  return resourcePrefix(editor) + encodeURIComponent(name) + (query && `?${query}`);
}

/** As it stands in the address, not decoded; "" for an address that is not one of this document. */
export function resourceNameFromUrl(editor: Editor, url: string): string {
  assert(url, "no address");
  const prefix = resourcePrefix(editor);
  return url.startsWith(prefix) ? (url.slice(prefix.length).split("?")[0] ?? "") : "";
}

export function getResourceToken(editor: Editor): string | null {
  return editor.otClient.getResourceToken() ?? (editor.auth.token || null);
}

export function getResourceBasePath(editor: Editor): string {
  return `${new URL(editor.apiServer()).pathname}/resource`;
}

/** Makes the pictures of exported markup load elsewhere. It is parsed in a template, where nothing loads or runs. */
export function addTokenToResources(editor: Editor, html: string): string {
  const template = document.createElement("template");
  template.innerHTML = html;
  const token = getResourceToken(editor);
  let isChanged = false;
  for (const element of template.content.querySelectorAll('[src]:not([src=""])')) {
    const name = resourceNameFromUrl(editor, element.getAttribute("src") ?? "");
    if (!name || !token) continue;
    element.setAttribute("src", `${resourcePrefix(editor)}${name}?token=${token}`);
    isChanged = true;
  }
  return isChanged ? template.innerHTML : html;
}

export function getMediaBlockUrl(editor: Editor, block: HTMLElement): string {
  return buildResourceUrl(editor, editor.getEmbedBlockEmbedData(block).src ?? "");
}

/** Every picture of every picture block. */
export function getAllImages(editor: Editor): NoteImage[] {
  const images: NoteImage[] = [];
  enumAllBlocks(dropLostContainers(editor.data()), (_doc, id, _type, block) => {
    if (!isEmbedDocBlock(block) || block.embedType !== EMBED_TYPE.IMAGE) return;
    for (const name of block.embedData.src?.split("|") ?? [])
      images.push({ src: buildResourceUrl(editor, name), id, fileName: getFileName(block.embedData, name) });
  });
  return images;
}

export function getDocThumbImage(editor: Editor, template: { docId: string; thumbnailUrl?: string }): string {
  return (
    template.thumbnailUrl || `${editor.editorServer()}/${editor.auth.appId}/${template.docId}/resources/thumbnail.png`
  );
}
