import { base64ToBytes, extensionOf } from "../../base/index.ts";

/** The content of a data address in Base64 form, as a file that is named by the time and its media type. */
export function dataURLtoFile(dataUrl: string): File {
  const comma = dataUrl.indexOf(",");
  const type = /:([^;]*)/.exec(dataUrl.slice(0, comma))?.[1] ?? "";
  const extension = extensionOf(type);
  const name = extension ? `${Date.now()}.${extension}` : String(Date.now());
  return new File([base64ToBytes(dataUrl.slice(comma + 1))], name, { type });
}
