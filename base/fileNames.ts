/** The last segment of a path in either notation; a trailing separator is ignored. */
export function extractFileName(path: string): string {
  return path.split(/[/\\]/).findLast((segment) => segment !== "") ?? "";
}

/** The file name without its ending. */
export function extractFileTitle(path: string): string {
  const name = extractFileName(path);
  const dot = name.lastIndexOf(".");
  return dot < 0 ? name : name.slice(0, dot);
}

export function extractFileExtWithDot(pathOrUrl: string): string {
  const name = extractFileName(pathOrUrl.replace(/\?.*/s, ""));
  const dot = name.lastIndexOf(".");
  return dot < 0 ? "" : name.slice(dot);
}

export function extractFileExtWithoutDot(pathOrUrl: string): string {
  return extractFileExtWithDot(pathOrUrl).slice(1);
}

/** What follows the last dot of the whole text. */
export function getFileExt(name: string | undefined): string {
  return name?.includes(".") ? name.slice(name.lastIndexOf(".") + 1) : "";
}

export function extractFilePathWithSlash(path: string): string {
  return path.slice(0, path.lastIndexOf(path.includes("/") ? "/" : "\\") + 1);
}

/** Joins with "/" and resolves "." and "..". */
export function pathJoin(first: string, second: string): string {
  const joined = [first, second].filter(Boolean).join("/").replaceAll("\\", "/");
  const root = joined.startsWith("/") ? "/" : "";
  const segments: string[] = [];
  for (const segment of joined.split("/")) {
    if (segment === "" || segment === ".") continue;
    if (segment !== "..") segments.push(segment);
    else if (segments.length > 0 && segments.at(-1) !== "..") segments.pop();
    else if (!root) segments.push(segment);
  }
  return root + segments.join("/");
}

/** The name with a number that sets it apart from those taken: "plan (2).txt". */
export function numberFileName(name: string, taken: readonly string[]): string {
  const dot = name.lastIndexOf(".");
  const end = dot > 0 ? dot : name.length;
  for (let number = 2; ; number++) {
    const numbered = `${name.slice(0, end)} (${number})${name.slice(end)}`;
    if (!taken.includes(numbered)) return numbered;
  }
}

/** Most systems take names of 255 bytes. The rest is for a second ending, or a number in front. */
const MAX_NAME_BYTES = 200;

/** The name as it is, or cut so that a file can have it. Its ending stays. */
export function cutFileName(name: string): string {
  const bytes = new TextEncoder().encode(name);
  if (bytes.length <= MAX_NAME_BYTES) return name;
  const [ending = ""] = /\.\w{1,16}$/.exec(name) ?? [];
  const stem = new TextDecoder().decode(bytes.subarray(0, MAX_NAME_BYTES - ending.length));
  return stem.replace(/\ufffd+$/, "").trimEnd() + ending;
}

/**
 * A name for a file on any system, to which an ending is added. Windows keeps some names for devices, and others hide
 * files that begin with a dot.
 */
export function convertToValidFilename(text: string): string {
  const name = text
    .replace(/[/|\\:*?"<>\p{Cc}]/gu, " ")
    .replace(/^\s*(?=\.|$)/, "_")
    .replace(/^(?:con|prn|aux|nul|com\d|lpt\d)(?=\s*(?:\.|$))/i, "$&_");
  return cutFileName(name);
}

export function getFileNameFromUrl(url: string): string {
  return url.slice(url.lastIndexOf("/") + 1).replace(/[#?].*/s, "");
}

/**
 * What ordinary programs edit or play and no system runs. Left out are also those that a browser would open as a page
 * with scripts, and documents that are made to carry programs.
 */
const DOCUMENT_ENDINGS = new Set(
  [
    "txt text md markdown log rtf tex bib csv tsv json yaml yml toml ini conf srt vtt diff patch",
    "c cc cpp h hpp cs css scss less go java kt rs sql swift",
    "pdf epub mobi azw3 djvu xps oxps ics vcf eml msg",
    "doc docx dot dotx xls xlsx xlt xltx ppt pptx pps ppsx pot potx vsd vsdx mpp pub wps et dps",
    "odt ods odp odg odf ott ots otp fodt fods fodp pages numbers key",
    "png apng jpg jpeg jfif gif bmp webp avif heic heif tif tiff ico psd ai eps sketch fig xd indd raw dng cr2 nef arw",
    "dwg dxf skp stl obj step stp iges igs 3mf gltf glb drawio mm mmap xmind",
    "mp3 m4a aac wav flac ogg oga opus wma aif aiff amr mid midi",
    "mp4 m4v mov avi mkv webm ogv wmv flv mpg mpeg 3gp",
    "zip 7z rar tar gz tgz bz2 xz zst",
  ].flatMap((group) => group.split(" ")),
);

/** Whether the system may open the file without a thought for who has named it. Anything unknown may only be saved. */
export function isDocumentFile(name: string): boolean {
  return DOCUMENT_ENDINGS.has(getFileExt(name).toLowerCase());
}
