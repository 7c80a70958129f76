import { delay } from "../../../../../base/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import type { InsertBlockOptions } from "../../../interface/editOptions.ts";
import { EMBED_TYPE } from "../../../interface/enums.ts";
import type { RecognizedLink } from "../../../ot/OtClient.ts";
import { uploadRemoteImage } from "../image/uploadRemoteImage.ts";

/** On a network that has stalled, the address goes in as a page after this time. */
const RECOGNITION_PATIENCE_MS = 5000;

export function recognizeInTime(editor: Editor, address: string): Promise<RecognizedLink> {
  const unanswered = delay(RECOGNITION_PATIENCE_MS).then(() => ({ url: address }));
  return Promise.race([editor.recognizeWebPageLink(address), unanswered]);
}

/** As a video, a sound or a picture when that is what the address names, else as a page. */
export function insertRecognizedLink(
  editor: Editor,
  container: HTMLElement | null,
  index: number,
  { url, type }: RecognizedLink,
  customType?: string,
  options?: InsertBlockOptions,
): HTMLElement {
  const mediaType = [EMBED_TYPE.VIDEO, EMBED_TYPE.AUDIO, EMBED_TYPE.IMAGE].map(String).find((kind) => kind === type);
  if (!mediaType) {
    return editor.insertEmbed(
      container,
      index,
      EMBED_TYPE.WEBPAGE,
      { src: url, ...(customType && { customType }) },
      options,
    );
  }
  // Without a scheme the address would pass for the name of a resource.
  const source = url.replace(/^\/\//, "https://");
  const block = editor.insertEmbed(container, index, mediaType, { src: source }, options);
  if (mediaType === EMBED_TYPE.IMAGE) void uploadRemoteImage(editor, source);
  return block;
}

export async function insertWebpage(
  editor: Editor,
  container: HTMLElement | null,
  address: string,
  index: number,
  customType?: string,
  options?: InsertBlockOptions,
): Promise<HTMLElement> {
  const link = await recognizeInTime(editor, address).catch(() => ({ url: address }));
  return insertRecognizedLink(editor, container, index, link, customType, options);
}
