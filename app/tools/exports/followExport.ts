import { ExportProgressCode } from "../../../base/index.ts";
import type { DocEntity } from "../../../sdk/index.ts";
import { isCoEditNote } from "../../store/notes/noteKinds.ts";
import { listAbsentFiles, readCollabDoc } from "./noteContent.ts";
import { tellMissingPictures } from "./tellMissingPictures.ts";

interface Export {
  /** Of its progress function. */
  name: string;
  docGuid: string;
  end: (code: number) => void;
  onPercent?: (percent: number) => void;
}

/** Under way, the oldest first. */
const running: Export[] = [];

/** Saving a file reports (note, knowledge base, code); the other exports report (code, note). */
function onProgress(name: string, args: [number, string] | [string, string, number]): void {
  const [code, docGuid] = args.length === 3 ? [args[2], args[0]] : args;
  const index = running.findIndex((each) => each.name === name && each.docGuid === docGuid);
  if (code >= 0) running[index]?.onPercent?.(code);
  else if (index >= 0) running.splice(index, 1)[0]?.end(code);
}

/**
 * Installs the global function that the main process reports to, and starts the export. Resolves when the file is
 * written or the person has cancelled.
 *
 * @returns Whether it is written.
 */
export function followExport(
  name: string,
  docGuid: string,
  start: (callbackName: string) => void,
  onPercent?: (percent: number) => void,
): Promise<boolean> {
  Reflect.set(window, name, (...args: Parameters<typeof onProgress>[1]) => onProgress(name, args));
  return new Promise((resolve, reject) => {
    const end = (code: number) =>
      code === ExportProgressCode.Failed
        ? reject(new Error("the export failed"))
        : resolve(code === ExportProgressCode.Done);
    running.push({ name, docGuid, end, onPercent });
    start(name);
  });
}

/** For an export that shows the note: afterwards the person hears what was still on its way into it. */
export async function followPicture(
  name: string,
  note: DocEntity,
  start: (callbackName: string) => void,
  onPercent?: (percent: number) => void,
): Promise<void> {
  const absent = isCoEditNote(note.type) ? listAbsentFiles(await readCollabDoc(note)) : [];
  if (await followExport(name, note.docGuid, start, onPercent)) tellMissingPictures(absent);
}
