// A user restyles the application with the CSS code blocks of a note of theirs that has a special title.
import { Logger } from "../../../base/index.ts";
import {
  assert,
  blocks2Text,
  type DocData,
  getContainerBlocks,
  getDocTitle,
  isCodeDocBlock,
} from "../../../commons/index.ts";
import type { DocEntity, KbServices } from "../../../sdk/index.ts";
import type { OfflineDocs } from "./OfflineDocs.ts";

export const CUSTOM_STYLE_NOTE_TITLE = "orvella.custom";
const STYLE_ID = "orvella-user-custom-style";

export function isCustomStyleNote(value: Pick<DocEntity, "title" | "kbGuid" | "docGuid"> | DocData): boolean {
  if ("blocks" in value) return getDocTitle(value) === CUSTOM_STYLE_NOTE_TITLE;
  return value.title.trim().toLowerCase() === CUSTOM_STYLE_NOTE_TITLE;
}

/** Code in any other language, scripts above all, is only text. */
function collectCss(doc: DocData): string {
  const sheets = doc.blocks.filter(isCodeDocBlock).flatMap((block) => {
    const [containerId, ...others] = block.children;
    const lines = containerId === undefined ? undefined : getContainerBlocks(doc, containerId);
    assert(lines && others.length === 0, "a code block has exactly one container");
    return block.language?.toLowerCase() === "css" ? [blocks2Text(lines)] : [];
  });
  return sheets.join("\n");
}

function setUserStyleSheet(css: string): void {
  const style = document.getElementById(STYLE_ID) ?? Object.assign(document.createElement("style"), { id: STYLE_ID });
  if (!style.isConnected) document.head.append(style);
  // Even the same text again makes the browser match every element of the page anew.
  if (style.textContent !== css) style.textContent = css;
}

/** Applies the rules as this device has them; without any, it removes those of the user before. Never fails. */
export async function loadCustomData(docs: OfflineDocs, { docApi }: KbServices): Promise<void> {
  let css = "";
  try {
    const [note] = await docApi.getDocByTitle(CUSTOM_STYLE_NOTE_TITLE);
    const doc = note && (await docs.read(note));
    if (doc) css = collectCss(doc);
  } catch (err) {
    Logger.error("getOfflineDocData", { err });
  }
  setUserStyleSheet(css);
}

/** After the note was saved. A damaged document leaves the rules as they were. */
export function loadCustomDataFromDoc(doc: DocData): void {
  try {
    setUserStyleSheet(isCustomStyleNote(doc) ? collectCss(doc) : "");
  } catch (err) {
    Logger.error("loadAllCssAndJsFromDocument", { err });
  }
}

export function updateAllEditorBlockIcons(show: boolean): void {
  for (const editor of document.querySelectorAll(".editor-main")) editor.classList.toggle("block-icon", show);
}
