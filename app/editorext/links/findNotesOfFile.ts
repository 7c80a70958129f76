import { decodeEscapes } from "../../../base/index.ts";
import type { DocEntity, KbServices } from "../../../sdk/index.ts";

/** The endings of the files that can be imported. */
const ENDING = /\.(md|markdown|txt|html?|docx?)$/i;

export function encodePath(path: string): string {
  return path.split("/").map(encodeURIComponent).join("/");
}

/** How many names two paths of folders share at their ends; Infinity when they are the same. */
function countSharedNames(folder: string, other: string): number {
  const names = folder.toLowerCase().split("/").reverse();
  const others = other.toLowerCase().split("/").reverse();
  const end = names.findIndex((name, index) => name !== others[index]);
  return end < 0 ? Infinity : end;
}

/**
 * The notes that were imported from the file to which a link leads. Whoever imports chooses the folders, so of several notes
 * of that name it gives those whose folders are the most like the file's.
 * @param address As it stands in the text, such as "../api/README.md#usage".
 * @param docGuid The note with the link.
 * @param alsoRenamed Whatever their titles are now.
 */
export async function findNotesOfFile(
  { docApi }: KbServices,
  address: string,
  docGuid: string,
  alsoRenamed = true,
): Promise<DocEntity[]> {
  // One that lies in the trash has no folder.
  const { category = "/" } = (await docApi.getDoc(docGuid, "local").catch(() => undefined)) ?? {};
  const { pathname } = new URL(address, new URL(encodePath(category), window.location.origin));
  const [, place = "", file = ""] = /^(.*\/)(.*)$/.exec(decodeEscapes(pathname).normalize()) ?? [];
  const title = file.replace(ENDING, "");
  if (!title) return [];
  const names = [`${title}.md`, title];
  const named = (await Promise.all(names.map((name) => docApi.getDocByTitle(name)))).flat();
  const renamed = alsoRenamed ? await Promise.all(names.map((name) => docApi.getDocByFirstTitle(name))) : [];
  const notes = [...named, ...renamed.flat()];
  const shared = notes.map((note) => countSharedNames(note.category, place));
  const most = Math.max(...shared);
  const alike = notes.filter((_note, index) => shared[index] === most);
  const isNamed = (note: DocEntity) => named.includes(note);
  return alike.some(isNamed) ? alike.filter(isNamed) : alike;
}
