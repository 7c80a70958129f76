import { getFileExt } from "../utils/file.ts";
import { getIcon, Icons } from "../utils/icons.ts";

const OPEN_XML = "application/vnd.openxmlformats-officedocument";
const ARCHIVES = ["zip", "x-rar-compressed", "x-7z-compressed", "x-tar", "x-bzip2", "java-archive"];

const TYPES_BY_KIND: Record<string, string[]> = {
  txt: ["text/plain"],
  zip: ARCHIVES.map((subtype) => `application/${subtype}`),
  ppt: ["application/vnd.ms-powerpoint", `${OPEN_XML}.presentationml.presentation`],
  excel: ["application/vnd.ms-excel", `${OPEN_XML}.spreadsheetml.sheet`],
  pdf: ["application/pdf"],
  word: ["application/msword", `${OPEN_XML}.wordprocessingml.document`],
};

/** By the media type, else by the name's extension. */
export function getFileIcon(fileName: string, fileType: string): string {
  const extension = getFileExt(fileName.toLowerCase());
  const kind = Object.entries(TYPES_BY_KIND).find(([, types]) => types.includes(fileType))?.[0];
  return getIcon(`${kind ?? (extension === "rar" ? "zip" : extension)}FileIcon`) || Icons.unknownFileIcon;
}
