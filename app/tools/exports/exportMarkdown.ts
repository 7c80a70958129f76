import {
  convertToValidFilename,
  extractFilePathWithSlash,
  getMarkdownFromHtml,
  isLiteNote,
} from "../../../base/index.ts";
import { doc2markdown } from "../../../commons/index.ts";
import type { SaveFileItem } from "../../../main/bridge/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { downloadObjectToArrayBuffer } from "../../uikit/imageViewer/download.ts";
import { getResourcesFromMarkdown } from "../../store/notes/liteMarkdown.ts";
import { extractNoteTitle, isCoEditNote } from "../../store/notes/noteKinds.ts";
import { buildNormalNoteResourceUrl } from "../../store/notes/resourceUrls.ts";
import { getCollabResourceUrl, listAbsentFiles, readCollabDoc, readLitePage } from "./noteContent.ts";
import { tellMissingPictures } from "./tellMissingPictures.ts";

const PICTURES_FOLDER = "images/";
/** " =640x480" at the end of a picture's address, which other programs don't read. */
const PICTURE_SIZE = /(!\[[^[\]]*\]\([^=)]*?)\s+=\d+x\d*\s*\)/g;

interface Draft {
  markdown: string;
  /** Addresses by the name of the file that they become. */
  pictures: Map<string, string>;
  /** What is still on its way into the note, or has failed to come. The text leaves it out. */
  absent: string[];
}

/** Whoever writes a note chooses its names: none may lead out of the pictures' folder. */
function isPlainFileName(name: string): boolean {
  return !/[/\\:]|^\.{0,2}$/.test(name);
}

async function draftLiteNote(note: DocEntity): Promise<Draft> {
  const markdown = getMarkdownFromHtml(await readLitePage(note)).replace(PICTURE_SIZE, "$1)");
  const names = getResourcesFromMarkdown(markdown).map(({ name }) => name);
  const pictures = new Map(names.map((name) => [name, buildNormalNoteResourceUrl(note.kbGuid, note.docGuid, name)]));
  return { markdown: markdown.replaceAll("index_files/", PICTURES_FOLDER), pictures, absent: [] };
}

async function draftCollabNote(note: DocEntity): Promise<Draft> {
  const pictures = new Map<string, string>();
  const buildResourceUrl = (name: string) => {
    const url = getCollabResourceUrl(note, name);
    if (url === name) return name;
    pictures.set(name, url);
    return PICTURES_FOLDER + name;
  };
  const doc = await readCollabDoc(note);
  const markdown = doc2markdown(doc, {
    keepImageSize: false,
    keepComments: true,
    buildResourceUrl,
  });
  return { markdown, pictures, absent: listAbsentFiles(doc) };
}

/** Asks where to save, and writes the text with its pictures in a folder beside it. Tells of those that can't be fetched. */
export async function exportMarkdown(note: DocEntity): Promise<void> {
  if (!isCoEditNote(note.type) && !isLiteNote(note.type)) return;
  const { shell } = window.orvApp.utils;
  const defaultName = `${convertToValidFilename(extractNoteTitle(note))}.md`;
  const path = await shell.showSaveDialog(defaultName, [{ name: "Markdown files", extensions: ["md"] }]);
  if (!path) return;
  const { markdown, pictures, absent } = await (isLiteNote(note.type) ? draftLiteNote(note) : draftCollabNote(note));
  if (!markdown) return;

  const missing = [...absent];
  const download = async ([name, url]: [string, string]): Promise<SaveFileItem[]> => {
    const file = isPlainFileName(name) && url !== name && (await downloadObjectToArrayBuffer(url));
    const fileName = extractFilePathWithSlash(path) + PICTURES_FOLDER + name;
    if (!file) missing.push(name);
    return file ? [{ fileName, buffer: new Uint8Array(file.buffer), showResult: false }] : [];
  };
  const pictureFiles = (await Promise.all([...pictures].map(download))).flat();
  await shell.saveFiles([
    ...pictureFiles,
    { fileName: path, buffer: new TextEncoder().encode(markdown), showResult: true },
  ]);
  tellMissingPictures(missing);
}
