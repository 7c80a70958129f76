import mime from "mime";

/** The media type that a file name or a bare ending names; "" for an unknown one. */
export function mediaTypeOf(nameOrExt: string): string {
  return mime.getType(nameOrExt) ?? "";
}

/** Like `mediaTypeOf`, as a full header value: text types carry their character set. */
export function contentTypeOf(nameOrExt: string): string {
  const type = mediaTypeOf(nameOrExt);
  return type.startsWith("text/") || type === "application/json" ? `${type}; charset=utf-8` : type;
}

/** The usual ending of a media type, without the dot; "" for an unknown one. Parameters are ignored. */
export function extensionOf(mediaType: string): string {
  return mime.getExtension(mediaType) ?? "";
}

/** Photos of phones and cameras, scans, and pictures that are still worked on. */
const UNDRAWN_TYPE = /^image\/(?:hei[cf]|tiff|vnd\.adobe|x-(?:adobe|canon|nikon|sony))/;

/** Whether a file is a picture that common browsers don't draw. Some systems don't know its type. */
export function isUndrawnPicture(name: string, type = ""): boolean {
  return UNDRAWN_TYPE.test(type) || UNDRAWN_TYPE.test(mediaTypeOf(name));
}
