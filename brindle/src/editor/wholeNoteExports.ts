// The whole note as a page, as text, as a picture, on paper and as a Word file.
import type * as PageRenderer from "html-to-image";
import { assert, type BackgroundImageOptions, type BoxData, md5Hex } from "../../../commons/index.ts";
import { storedToBlockData } from "../blocks/blockData.ts";
import { toHtml as blockToHtml } from "../blocks/blockHooks.ts";
import { getBlockClassByType, isBlockTypeRegistered } from "../blocks/blockRegistry.ts";
import { findBoxClass } from "../blocks/box/boxRegistry.ts";
import { showAllColors } from "../blocks/code/highlighting.ts";
import { getAllBlocks, layOutAnew } from "../blocks/container/navigation.ts";
import { FILL_CHAR } from "../constant/characters.ts";
import { offerDownload } from "../office-files/download.ts";
import { STYLE_SHEET_CLASS } from "../static/injectStyleSheet.ts";
import { cloneAsShown } from "../utils/cloneAsShown.ts";
import { downloadObjectToFile } from "../utils/download-object.ts";
import { convertImageFileToPng } from "../utils/image.ts";
import { loadPackagedScript } from "../utils/packagedScripts.ts";
import { loadDocxWriter, ToDocX } from "./docx.ts";
import type { Editor } from "./Editor.ts";

const PRINT_HEIGHT_PX = 800;
/** A larger canvas stays empty in Chromium. */
const MAX_CANVAS_SIDE_PX = 65_535;
const MAX_CANVAS_AREA_PX = 16_384 ** 2;
/** Asks no server: the page takes the font where it is installed. */
const LOCAL_FONT_SHEET = "data:text/css,@font-face{font-family:'Open Sans';src:local('Open Sans')}";

export function toHtml(editor: Editor): string {
  const release = showAllColors(editor);
  try {
    return wrapHtml(editor, getAllBlocks(editor.rootContainer()).map(blockToHtml).join("\n"));
  } finally {
    release();
  }
}

/** A page of its own around the markup of blocks, with the editor's style sheets. */
export function wrapHtml(editor: Editor, html: string): string {
  const shell = editor.rootContainer().cloneNode() as HTMLElement;
  shell.removeAttribute("contenteditable");
  // Joined as text: parsed into an element, the markup would load its pictures and run its handlers.
  const container = shell.outerHTML.replace(/<\/\w+>$/, (endTag) => html + endTag);
  const styles = [...document.querySelectorAll(`style.${STYLE_SHEET_CLASS}`)]
    .map((style) => style.textContent)
    .join("\n");
  const fontSheet = Object.assign(document.createElement("link"), { rel: "stylesheet", type: "text/css" });
  fontSheet.href = editor.options.cdn?.openSans ?? LOCAL_FONT_SHEET;
  const head = ['<meta charset="utf-8">', fontSheet.outerHTML, `<style>${styles}</style>`].map((line) => `  ${line}`);
  const body = ['<div class="editor-main">', container, "</div>"];
  return ["<!DOCTYPE html>", "<html>", "<head>", ...head, "</head>", "<body>", ...body, "</body>", "</html>"].join(
    "\n",
  );
}

export function toPlainText(editor: Editor, { withoutTitle = false } = {}): string {
  assert(editor.doc, "no document is open");
  // The browser gives no text for what it skips.
  layOutAnew(editor.rootContainer(), getAllBlocks(editor.rootContainer()));
  const elements = editor.rootContainer().querySelectorAll<HTMLElement>(".text-element");
  const lines = [...elements].map((element) => element.innerText.replaceAll(FILL_CHAR, "").replace(/\n$/, ""));
  const text = lines.join("\n");
  const title = withoutTitle && editor.options.titleInEditor ? editor.titleFromEditor() : "";
  return title && text.startsWith(title) ? text.slice(title.length).trimStart() : text;
}

/** A copy of the editor at that width, where nobody sees it. The caller removes its parent. */
function placeCopy(editor: Editor, width: number): HTMLElement {
  const copy = cloneAsShown(editor.rootElement);
  copy.style.width = copy.style.minWidth = `${width}px`;
  for (const image of copy.querySelectorAll("img")) image.loading = "eager";
  const holder = document.body.appendChild(document.createElement("div"));
  holder.style.cssText = "opacity: 0; overflow: hidden; position: fixed; top: 1px; left: 1px; max-width: 1px";
  holder.inert = true;
  return holder.appendChild(copy);
}

/** The screen's, or what it takes for a long note to be whole. */
function pictureScale(width: number, height: number): number {
  return Math.min(devicePixelRatio, MAX_CANVAS_SIDE_PX / height, Math.sqrt(MAX_CANVAS_AREA_PX / (width * height)));
}

/** A PNG. With a height too it shows the top of the note. */
export async function toImage(editor: Editor, width?: number, height?: number, download = false): Promise<Blob | null> {
  await loadPackagedScript(editor.options.cdn, "pageRenderer", "editor-page-renderer");
  const renderer = (window as { htmlToImage?: typeof PageRenderer }).htmlToImage;
  assert(renderer, "the page renderer did not start");
  const release = showAllColors(editor);
  // The note itself may have parts that the browser skips.
  const copy = placeCopy(editor, width || editor.rootElement.offsetWidth);
  try {
    const container = copy.querySelector<HTMLElement>(".root-container") ?? copy;
    const shown = width ? copy : container;
    const size = { width: shown.offsetWidth, height: (width && height) || shown.offsetHeight };
    const end = shown.getBoundingClientRect().top + size.height;
    // Drawing a block takes about 10 ms, also where nobody sees it.
    const unseen = [...container.children].filter((block) => block.getBoundingClientRect().top > end);
    for (const block of unseen) block.remove();
    // A picture that cannot be fetched leaves its place empty.
    const canvas = await renderer.toCanvas(shown, {
      ...size,
      pixelRatio: pictureScale(size.width, size.height),
      skipAutoScale: true,
      skipFonts: true,
      onImageErrorHandler: () => {},
      fetchRequestInit: { credentials: "include" },
    });
    const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, "image/png"));
    if (blob && download) offerDownload(blob, "");
    return blob;
  } finally {
    copy.parentElement?.remove();
    release();
  }
}

/** Gives the thumbnail's resource name. */
export async function updateDocThumbnail(editor: Editor, width: number, height: number): Promise<string | null> {
  const picture = await toImage(editor, width, height);
  return picture && editor.uploadDocThumbnail(new File([picture], "thumbnail.png", { type: picture.type }));
}

export async function print(editor: Editor): Promise<void> {
  const frame = document.createElement("iframe");
  frame.sandbox.add("allow-same-origin", "allow-modals");
  frame.style.cssText = `position: fixed; top: 0; visibility: hidden; height: ${PRINT_HEIGHT_PX}px`;
  frame.style.width = `${editor.rootContainer().offsetWidth}px`;
  frame.srcdoc = toHtml(editor).replaceAll(' loading="lazy"', "");
  // The event waits for the pictures.
  await new Promise((resolve) => document.body.appendChild(frame).addEventListener("load", resolve));
  frame.contentWindow?.print();
  frame.remove();
}

async function readImage(editor: Editor, source: string): Promise<ArrayBuffer | undefined> {
  const file = await downloadObjectToFile(editor, editor.buildResourceUrl(source, null, { withToken: true }));
  const picture = file?.type.includes("/svg") ? await convertImageFileToPng(file).catch(() => file) : file;
  return picture?.arrayBuffer();
}

export async function toDocx(
  editor: Editor,
  template?: Uint8Array | ArrayBuffer | null,
  download = false,
  headerPicture?: BackgroundImageOptions,
): Promise<Blob> {
  const data = editor.data();
  const converter = new ToDocX(
    template ?? (await loadDocxWriter()).getDefaultDocXTemplate(),
    data,
    md5Hex,
    (_appId, _docId, source) => readImage(editor, source),
    undefined,
    async (appId, docId, block) =>
      isBlockTypeRegistered(block.type)
        ? getBlockClassByType(block.type).toStandardDoc?.(editor, appId, docId, storedToBlockData(block))
        : undefined,
    async ({ attributes }) => findBoxClass(String(attributes?.type))?.toStandardText?.(editor, attributes as BoxData),
    headerPicture,
  );
  const blob = await converter.convert(editor.auth.appId, editor.auth.docId);
  if (download) offerDownload(blob, `${editor.titleFromEditor()}.docx`);
  return blob;
}
