import {
  extractFileName,
  extractFilePathWithSlash,
  extractFileTitle,
  getFileExt,
  markdownToHtml,
} from "../../../base/index.ts";
import {
  doc2markdown,
  docData2TextWithoutTitle,
  FrontMatter,
  getAllResources,
  html2Doc,
  htmlDecode,
  markdown2Doc,
  text2doc,
} from "../../../commons/index.ts";
import { type DocEntity, type KbServices, OrvSdkError } from "../../../sdk/index.ts";
import { replaceAddresses } from "../../store/notes/liteMarkdown.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
import { curLang } from "../../texts/language.ts";
import { processHtmlForMarkdown, TITLE_ELEMENT } from "../../viewers/lite/cleanHtml.ts";
import { collectLocalResources } from "./collectLocalResources.ts";
import { decodeText } from "./decodeText.ts";

/** Where imported notes go. */
export interface ImportTarget {
  kb: KbServices;
  location: string;
  tagGuid?: string;
}

async function readText(path: string): Promise<string> {
  const text = decodeText(await window.orvApp.utils.shell.readFile(path), curLang());
  if (text === undefined) throw new Error(`unknown encoding for file: ${path}`);
  return text.replace(/\r\n?/g, "\n");
}

/** The text is stored as it stands. Only the local files that it refers to, which become resources, get new addresses. */
async function createLiteNote(path: string, title: string, markdown: string, target: ImportTarget): Promise<DocEntity> {
  const doc = markdown2Doc(markdown.slice(new FrontMatter(markdown).text.length));
  const found = await collectLocalResources(extractFilePathWithSlash(path), getAllResources(doc));
  const addresses = new Map([...found].map(([reference, { newResName }]) => [reference, `index_files/${newResName}`]));
  return target.kb.docApi.createDoc({
    kbGuid: target.kb.kb.kbGuid,
    category: target.location,
    tags: target.tagGuid ?? "",
    // Some systems keep a letter and its accent apart in a file's name, where links don't.
    title: `${title.normalize()}.md`,
    type: "lite/markdown",
    html: markdownToHtml(replaceAddresses(markdown, addresses)),
    plainText: docData2TextWithoutTitle(doc),
    protected: 0,
    resources: [...found.values()].map(({ newResName, buffer }) => ({ name: newResName, buffer })),
  });
}

async function importMarkdownFile(path: string, target: ImportTarget): Promise<DocEntity> {
  return createLiteNote(path, extractNoteTitle({ title: extractFileName(path) }), await readText(path), target);
}

async function importHtmlFile(path: string, target: ImportTarget): Promise<DocEntity> {
  const html = await readText(path);
  const title = htmlDecode(TITLE_ELEMENT.exec(html)?.[1] ?? "").trim() || extractFileTitle(path);
  const doc = html2Doc(processHtmlForMarkdown(html), { convertList: true, convertFont: false });
  if (!doc) throw new Error(`failed to convert html: ${path}`);
  return createLiteNote(path, title, doc2markdown(doc), target);
}

async function importTextFile(path: string, target: ImportTarget): Promise<DocEntity> {
  const title = extractFileTitle(path);
  return createLiteNote(path, title, doc2markdown(text2doc(await readText(path), title)), target);
}

export const MAX_WORD_BYTES = 30_000_000;

/** The server converts it. */
async function importWordFile(
  path: string,
  ext: string,
  { kb, location, tagGuid = "" }: ImportTarget,
): Promise<DocEntity> {
  const bytes = await window.orvApp.utils.shell.readFile(path);
  if (bytes.length > MAX_WORD_BYTES) {
    throw OrvSdkError.invalidParams("the file is too large", OrvSdkError.ServerExtern.UploadFileExceedLimit);
  }
  return kb.docApi.createNoteByWord(kb.kb.kbGuid, ext, extractFileTitle(path), bytes, location, tagGuid);
}

/** Gives the new note; nothing for a file of another kind. */
export async function importFile(path: string, target: ImportTarget): Promise<DocEntity | undefined> {
  const ext = getFileExt(extractFileName(path)).toLowerCase();
  if (ext === "md") return importMarkdownFile(path, target);
  if (ext === "txt") return importTextFile(path, target);
  if (ext === "htm" || ext === "html") return importHtmlFile(path, target);
  return ext === "doc" || ext === "docx" ? importWordFile(path, ext, target) : undefined;
}
