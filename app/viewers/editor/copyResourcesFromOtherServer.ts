import { once } from "es-toolkit";
import { Logger } from "../../../base/index.ts";
import type { Editor } from "../../../brindle/index.ts";
import { OrvSdkError } from "../../../sdk/index.ts";
import type { AppStore } from "../../store/AppStore.ts";
import { downloadObjectToFile } from "../../uikit/imageViewer/download.ts";
import { getNoteViewUrl } from "../../store/notes/resourceUrls.ts";
import { getNoteKbServices } from "../../viewkit/noteKb.ts";
import type { NoteKey } from "./noteUpdates.ts";

async function getReadToken(store: AppStore, source: string, note: NoteKey): Promise<string> {
  const { kb, docApi } = getNoteKbServices(store, note);
  // The address comes from the clipboard, and a token goes only to the server that it belongs to.
  const isOwn = source === `${kb.kbServer}/editor/${note.kbGuid}/${note.docGuid}`;
  OrvSdkError.assert(isOwn, "the source is not the knowledge base's server");
  const { editorToken } = await docApi.getEditorToken(note.docGuid);
  const response = await fetch(`${source}/auth`, { headers: { [window.Brindle.TOKEN_HEADER_KEY]: editorToken } });
  OrvSdkError.assert(response.ok, `status ${response.status}`);
  return ((await response.json()) as { read: string }).read;
}

/**
 * Copies the files that pasted blocks refer to into the editor's note. Never fails.
 * @param source The editing address of the note that they were copied from; it ends with the two guids.
 * @returns The new name of each file that could be copied.
 */
export async function copyResourcesFromOtherServer(
  store: AppStore,
  editor: Editor,
  source: string,
  names: string[],
): Promise<Record<string, string>> {
  const [kbGuid = "", docGuid = ""] = source.split("/").slice(-2);
  const readToken = once(() => getReadToken(store, source, { kbGuid, docGuid }));
  const addressOf = async (name: string) => {
    if (/^(https?|data|blob):/.test(name)) return name;
    if (/^index_files\/[^/\\]+$/.test(name))
      return getNoteViewUrl(encodeURIComponent(kbGuid), encodeURIComponent(docGuid)) + name;
    return `${source}/resources/${encodeURIComponent(name)}?token=${await readToken()}`;
  };

  const copied = new Map<string, string>();
  const copy = async (name: string) => {
    try {
      const file = await downloadObjectToFile(await addressOf(name));
      if (file) copied.set(name, await editor.uploadResource(file));
    } catch (err) {
      Logger.error(`Failed to copy resources from other server, resourceName: ${name}`, { err });
    }
  };
  await Promise.all(names.map(copy));
  return Object.fromEntries(copied);
}
