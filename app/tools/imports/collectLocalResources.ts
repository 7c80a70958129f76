import { imageSize } from "image-size";
import { decodeEscapes, extractFileExtWithoutDot, Logger, pathJoin } from "../../../base/index.ts";

/** A file that an imported document refers to, under the name that it gets in the note. */
export interface LocalResource {
  newResName: string;
  buffer: Uint8Array<ArrayBuffer>;
}

/** On Windows a whole path begins with its drive. */
const DRIVE = /^[a-z]:[/\\]/i;

/** Nothing for a web or data address, nor for a file of another computer, which would learn who asks. */
function toPath(folder: string, reference: string): string | undefined {
  // Not read as an address, since browsers differ in what they take for the name of a computer.
  const [, filePath] = /^file:(?:\/\/(?:localhost)?)?(\/[^?#]*)/i.exec(reference) ?? [];
  if (filePath === undefined && reference.includes(":") && !DRIVE.test(reference)) return undefined;
  const path = decodeEscapes(filePath ?? reference);
  if (/^[/\\]{2}/.test(path)) return undefined;
  // On Windows the path of a file address has a slash before its drive.
  if (filePath !== undefined) return path.replace(/^\/(?=[a-z]:)/i, "");
  // Written on Windows, it may have that system's separators.
  return path.startsWith("/") || DRIVE.test(path) ? path : folder + path.replaceAll("\\", "/");
}

function sniffPictureType(bytes: Uint8Array): string | undefined {
  try {
    return imageSize(bytes).type;
  } catch {
    // No picture of a known kind.
    return undefined;
  }
}

function liesOpenlyIn(folder: string, path: string): boolean {
  const [start, whole] = [pathJoin(folder, ""), pathJoin(path, "")];
  return whole.startsWith(`${start}/`) && !whole.includes("/.", start.length);
}

/** Some computers keep a letter and its accent apart in the names of files, where a link has one character, or the reverse. */
function readInEitherForm(folder: string, path: string): Promise<Uint8Array<ArrayBuffer>> {
  const { shell } = window.orvApp.utils;
  const start = path.startsWith(folder) ? folder : "";
  const rest = path.slice(start.length);
  return shell
    .readFile(path)
    .catch(() => shell.readFile(start + rest.normalize("NFD")))
    .catch(() => shell.readFile(start + rest.normalize()));
}

/**
 * Reads the local files among the references, by their reference. Of what is hidden, or outside the document's folder,
 * only pictures are taken: a document from elsewhere must not carry somebody's keys or settings into a shared note.
 *
 * @param folder Ends with its separator.
 */
export async function collectLocalResources(folder: string, references: string[]): Promise<Map<string, LocalResource>> {
  const resources = new Map<string, LocalResource>();
  for (const reference of references) {
    const path = toPath(folder, reference);
    if (!path) continue;
    try {
      const buffer = await readInEitherForm(folder, path);
      const pictureType = sniffPictureType(buffer);
      if (!pictureType && !liesOpenlyIn(folder, path)) throw new Error("no picture");
      const ext = /^\w+$/.exec(extractFileExtWithoutDot(path))?.[0] ?? pictureType;
      resources.set(reference, { newResName: crypto.randomUUID() + (ext ? `.${ext}` : ""), buffer });
    } catch (err) {
      Logger.error(`failed to read resource file: ${path}`, { err });
    }
  }
  return resources;
}
