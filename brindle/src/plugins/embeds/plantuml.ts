import { bytesToBase64 } from "../../../../base/index.ts";
import { t } from "../../locale/i18n.ts";
import { drawDiagram } from "../../drawings/drawInFrame.ts";
import type { Editor } from "../../editor/Editor.ts";
import { stringToDataUrl } from "../../utils/dataUrls.ts";
import { createElement } from "../../utils/dom.ts";
import { downloadImageToFile } from "../../utils/downloader.ts";
import type { Drawing } from "./common-syntax-embed-block/createSyntaxEmbed.ts";
import { storePicture } from "./common-syntax-embed-block/storedPictures.ts";
import { createDiagram, keepReadable } from "./createDiagram.ts";

const BASE64_DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/=";
/** In the same order. A last group is filled up with zeros. */
const SERVER_DIGITS = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-_0";

async function encodeSource(code: string): Promise<string> {
  const deflated = new Blob([code]).stream().pipeThrough(new CompressionStream("deflate-raw"));
  const base64 = bytesToBase64(new Uint8Array(await new Response(deflated).arrayBuffer()));
  return Array.from(base64, (digit) => SERVER_DIGITS[BASE64_DIGITS.indexOf(digit)]).join("");
}

/** The id names the diagram, so that the sync worker can keep one offline copy of each. */
async function getServerAddress(server: string, { editor, code, blockId }: Drawing): Promise<string> {
  const id = `${encodeURIComponent(editor.docId())}-${encodeURIComponent(blockId)}`;
  return `${server.replace(/\/$/, "")}/${await encodeSource(code)}?id=${id}`;
}

/** The last picture stays until the next has loaded. */
async function showPicture({ element, isCurrent }: Drawing, address: string): Promise<boolean> {
  const holder = createElement("div", ["editor-plantuml-svg"]);
  const image = Object.assign(createElement("img", ["editor-plantuml-img"], holder), { alt: "PlantUML" });
  const hasLoaded = await new Promise<boolean>((resolve) => {
    image.addEventListener("load", () => {
      if (image.naturalWidth) image.width = image.naturalWidth;
      keepReadable(image);
      resolve(true);
    });
    image.addEventListener("error", () => resolve(false));
    image.src = address;
  });
  if (hasLoaded && isCurrent()) element.replaceChildren(holder);
  return hasLoaded;
}

/** Without a picture the source is the best that there is to read. */
function showSource({ element, code, isCurrent }: Drawing, reason: string): void {
  if (!isCurrent()) return;
  const holder = createElement("div", ["editor-plantuml-source"]);
  createElement("pre", null, holder).textContent = code;
  createElement("div", null, holder, reason);
  element.replaceChildren(holder);
}

async function keepPicture({ editor, element, code }: Drawing, address: string): Promise<void> {
  const file = editor.isReadOnly() ? null : await downloadImageToFile(address, false);
  if (file) await storePicture(editor, element, code, file);
}

const getServer = (editor: Editor) => editor.options.cdn?.plantuml;
const drawHere = (editor: Editor, code: string, isNeeded?: () => boolean) =>
  drawDiagram(editor, "plantuml", code, "default", isNeeded);

/**
 * Always on white paper, for which the colours in its sources are chosen. A server that the host names in `cdn.plantuml`
 * draws in our place, and gets to read the sources.
 */
export const plantumlEmbed = createDiagram("plantuml", "https://plantuml.com/", {
  followsTheme: false,
  drawPicture: async (editor, code) => (getServer(editor) ? "" : drawHere(editor, code)),
  async draw(drawing) {
    const { editor, element, code, isCurrent } = drawing;
    const { src } = element.dataset;
    if (src && (await showPicture(drawing, editor.buildResourceUrl(src)))) return;
    const server = getServer(editor);
    if (!server) {
      await showPicture(drawing, await stringToDataUrl(await drawHere(editor, code, isCurrent), "image/svg+xml"));
      return;
    }
    const address = await getServerAddress(server, drawing);
    if (!(await showPicture(drawing, address))) showSource(drawing, t("plantuml.noPicture"));
    else if (!src) void keepPicture(drawing, address);
  },
});
