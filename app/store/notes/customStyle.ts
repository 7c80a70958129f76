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
import type { DocApi, DocEntity, KbServices } from "../../../sdk/index.ts";
import { KEY_OWN_VERSION, LocalStore } from "../localStore.ts";
import { keepLocalCss } from "./keepLocalCss.ts";
import type { OfflineDocs } from "./OfflineDocs.ts";

export const CUSTOM_STYLE_NOTE_TITLE = "orvella.custom";
const STYLE_ID = "orvella-user-custom-style";

export function isCustomStyleNote(value: Pick<DocEntity, "title" | "kbGuid" | "docGuid"> | DocData): boolean {
  if ("blocks" in value) return getDocTitle(value) === CUSTOM_STYLE_NOTE_TITLE;
  // One that was renamed still has to give up its rules.
  return value.docGuid === rules.docGuid || value.title.trim().toLowerCase() === CUSTOM_STYLE_NOTE_TITLE;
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

/** The rules in force, and the note that they are from. */
let rules = { docGuid: "", css: "" };
let isHidden = false;
/** A slow answer must not bring back what has been changed since. */
let lastSave = {};

function updateUserStyleSheet(): void {
  const style = document.getElementById(STYLE_ID) ?? Object.assign(document.createElement("style"), { id: STYLE_ID });
  if (!style.isConnected) document.head.append(style);
  const css = isHidden ? "" : rules.css;
  // Even the same text again makes the browser match every element of the page anew.
  if (style.textContent !== css) style.textContent = css;
}

function setRules(docGuid: string, css: string): void {
  rules = { docGuid, css: keepLocalCss(css) };
  updateUserStyleSheet();
}

/** While the application is locked. */
export function hideCustomStyle(hidden: boolean): void {
  isHidden = hidden;
  updateUserStyleSheet();
}

/** A style note as this device has it. */
interface StyleNote {
  docGuid: string;
  /** The service's version that it is based on. */
  version: number;
  css: string;
}

/** Whoever else writes in a note could restyle its owner's window. So rules need the server's word, or a remembered one. */
function isKnownAsOwn({ docGuid, version }: StyleNote): boolean {
  return (LocalStore.get(`${KEY_OWN_VERSION}${docGuid}`) ?? 0) >= Math.max(version, 1);
}

async function isOwn(note: StyleNote, docApi: DocApi): Promise<boolean> {
  try {
    LocalStore.set(`${KEY_OWN_VERSION}${note.docGuid}`, await docApi.getOwnVersion(note.docGuid));
  } catch (err) {
    Logger.warn("can't ask whose the custom style note is", { err });
  }
  return isKnownAsOwn(note);
}

/** Damaged ones are left out, so that they can't stand in for the user's own. */
async function readStyleNotes(docs: OfflineDocs, docApi: DocApi): Promise<StyleNote[]> {
  const found: StyleNote[] = [];
  for (const note of await docApi.getDocByTitle(CUSTOM_STYLE_NOTE_TITLE)) {
    const { kbGuid, docGuid } = note;
    try {
      const doc = await docs.read(note);
      // After the content, which is no newer then.
      for await (const [, { syncVer }] of docs.readRows(kbGuid, [docGuid]))
        if (doc) found.push({ docGuid, version: syncVer, css: collectCss(doc) });
    } catch (err) {
      Logger.error("getOfflineDocData", { err });
    }
  }
  return found;
}

/**
 * Applies the rules as this device has them; without any, it removes those of the user before. Never fails, and doesn't
 * wait for the server.
 */
export async function loadCustomData(docs: OfflineDocs, { docApi }: KbServices): Promise<void> {
  const notes = await readStyleNotes(docs, docApi).catch((err: unknown) => {
    Logger.error("getOfflineDocData", { err });
    return [];
  });
  const known = notes.find(isKnownAsOwn);
  setRules(known?.docGuid ?? "", known?.css ?? "");
  void confirmRules(notes, docApi);
}

async function confirmRules(notes: readonly StyleNote[], docApi: DocApi): Promise<void> {
  const before = rules;
  for (const note of notes) {
    const isApplicable = await isOwn(note, docApi);
    // The note was saved, or another user bound, meanwhile.
    if (rules !== before) return;
    if (isApplicable) return setRules(note.docGuid, note.css);
  }
  setRules("", "");
}

/**
 * After the note was saved, as this version of the service. A damaged document leaves the rules as they were, and a note
 * that isn't the user's alone leaves those of another.
 */
export async function loadCustomDataFromDoc(
  doc: DocData,
  docGuid: string,
  version: number,
  docApi: DocApi,
): Promise<void> {
  const save = (lastSave = {});
  try {
    const css = isCustomStyleNote(doc) ? collectCss(doc) : "";
    const isApplicable = css !== "" && (await isOwn({ docGuid, version, css }, docApi));
    if (save !== lastSave) return;
    if (isApplicable) setRules(docGuid, css);
    else if (rules.docGuid === docGuid) setRules("", "");
  } catch (err) {
    Logger.error("loadAllCssAndJsFromDocument", { err });
  }
}

export function updateAllEditorBlockIcons(show: boolean): void {
  for (const editor of document.querySelectorAll(".editor-main")) editor.classList.toggle("block-icon", show);
}
