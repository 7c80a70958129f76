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

export function convertToValidFilename(text: string): string {
  return text.replace(/[/|\\:*?"<>]/g, " ");
}

export function getFileNameFromUrl(url: string): string {
  return url.slice(url.lastIndexOf("/") + 1).replace(/[#?].*/s, "");
}

/** Whether the file would run when somebody opens it. Some systems ignore dots and blanks at the end of a name. */
export function isProgramFile(name: string): boolean {
  return /\.(bat|cmd|com|exe|hta|lnk|msi|pif|scr|vbs)[.\s]*$/i.test(name.replaceAll("\0", ""));
}
