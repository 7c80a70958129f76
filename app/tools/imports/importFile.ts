import { extractFileName, extractFilePathWithSlash, extractFileTitle, getFileExt } from "../../../base/index.ts";
import {
  changeResourceIdToUrl,
  doc2markdown,
  type DocData,
  docData2TextWithoutTitle,
  getAllResources,
  html2Doc,
  htmlDecode,
  markdown2Doc,
  text2doc,
} from "../../../commons/index.ts";
import { type DocEntity, type KbServices, OrvSdkError } from "../../../sdk/index.ts";
import { markdownToHtml } from "../../store/notes/liteMarkdown.ts";
import { extractNoteTitle } from "../../store/notes/noteKinds.ts";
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
  const text = decodeText(await window.orvApp.utils.shell.readFile(path), window.orvApp.settings.getLanguage());
  if (text === undefined) throw new Error(`unknown encoding for file: ${path}`);
  return text.replace(/\r\n?/g, "\n");
}

/** The local files that the document refers to become the note's resources. */
async function createLiteNote(path: string, title: string, doc: DocData, target: ImportTarget): Promise<DocEntity> {
  const found = await collectLocalResources(extractFilePathWithSlash(path), getAllResources(doc));
  changeResourceIdToUrl(doc, "", "", (_baseUrl, reference) => {
    const resource = found.get(reference);
    return resource ? `index_files/${resource.newResName}` : reference;
  });
  return target.kb.docApi.createDoc({
    kbGuid: target.kb.kb.kbGuid,
    category: target.location,
    tags: target.tagGuid ?? "",
    title: `${title}.md`,
    type: "lite/markdown",
    html: markdownToHtml(doc2markdown(doc)),
    plainText: docData2TextWithoutTitle(doc),
    protected: 0,
    resources: [...found.values()].map(({ newResName, buffer }) => ({ name: newResName, buffer })),
  });
}

async function importMarkdownFile(path: string, target: ImportTarget): Promise<DocEntity> {
  return createLiteNote(path, extractNoteTitle(extractFileName(path)), markdown2Doc(await readText(path)), target);
}

async function importHtmlFile(path: string, target: ImportTarget): Promise<DocEntity> {
  const html = await readText(path);
  const title = htmlDecode(TITLE_ELEMENT.exec(html)?.[1] ?? "").trim() || extractFileTitle(path);
  const doc = html2Doc(processHtmlForMarkdown(html), { convertList: true, convertFont: false });
  if (!doc) throw new Error(`failed to convert html: ${path}`);
  return createLiteNote(path, title, doc, target);
}

async function importTextFile(path: string, target: ImportTarget): Promise<DocEntity> {
  const title = extractFileTitle(path);
  return createLiteNote(path, title, text2doc(await readText(path), title), target);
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
