// The Word export as hosts call it. The writer itself is a script of its own, loaded by the first conversion.
import {
  assert,
  type BackgroundImageOptions,
  type DocxExportOptions,
  type DocxWriter,
} from "../../../commons/index.ts";
import { loadJsPromise } from "../utils/loading.ts";
import { DOCX_WRITER_URL } from "../utils/packagedScripts.ts";

type Options = DocxExportOptions;

export async function loadDocxWriter(): Promise<DocxWriter> {
  await loadJsPromise(DOCX_WRITER_URL, "editor-docx-writer");
  const writer = (window as { BrindleDocx?: DocxWriter }).BrindleDocx;
  assert(writer, "the Word writer did not start");
  return writer;
}

export async function doc2docx(options: DocxExportOptions): Promise<Blob> {
  return (await loadDocxWriter()).writeDocx(options);
}

/** As `doc2docx`, and with a picture in the header of every page if one is given. */
export class ToDocX {
  private readonly options: Omit<Options, "appId" | "docId">;

  constructor(
    template: Options["template"],
    data: Options["data"],
    md5: Options["md5"],
    readImage: Options["readImage"],
    defaultFontSize?: Options["defaultFontSize"],
    getDocByBlock?: Options["getDocByBlock"],
    getTextsByBox?: Options["getTextsByBox"],
    private readonly backgroundImageOptions?: BackgroundImageOptions,
  ) {
    this.options = { template, data, md5, readImage, defaultFontSize, getDocByBlock, getTextsByBox };
  }

  async convert(appId: string, docId: string): Promise<Blob> {
    return (await loadDocxWriter()).writeDocx({ ...this.options, appId, docId }, this.backgroundImageOptions);
  }
}
