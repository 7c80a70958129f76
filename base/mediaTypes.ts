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

/** The ends of names and media types of phones' and cameras' photos, of scans, and of pictures that are still worked on. */
const UNDRAWN_KIND = /[./-](?:hei[cf]s?|hif|tiff?|arw|cr[23]|dng|nef|nrw|orf|pef|raf|rw2|srw|psd)$/i;

/** Whether a file is a picture that common browsers don't draw. Some systems don't know its type. */
export function isUndrawnPicture(name: string, type = ""): boolean {
  return UNDRAWN_KIND.test(name) || UNDRAWN_KIND.test(type);
}
