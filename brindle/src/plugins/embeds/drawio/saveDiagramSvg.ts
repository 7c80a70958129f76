import { Locker } from "../../../../../base/index.ts";
import type { Editor } from "../../../editor/Editor.ts";
import { errorWithCode, toError } from "../../../interface/errors.ts";
import { updateDraftMark, writeDraft } from "./drafts.ts";

/** In order: a slow autosave must not finish after the final save. */
const uploads = new Locker();
/** The last save of each block that is still under way. */
const latestSaves = new Map<string, symbol>();

/** Uploads the picture, which carries the editable diagram, and points the block at it. Never fails. */
export async function saveDiagramSvg(editor: Editor, blockId: string, svg: string): Promise<void> {
  const save = Symbol();
  latestSaves.set(blockId, save);
  const isLatest = () => latestSaves.get(blockId) === save;
  // First, for the window may be closed before the upload ends. The upload does not depend on it.
  const drafted = writeDraft(editor, blockId, svg).catch(console.warn);

  try {
    await uploads.run(async () => {
      if (!isLatest()) return;
      const file = new File([svg], "drawio.svg", { type: "image/svg+xml" });
      // The editor tells its host of this failure itself.
      const src = await editor.uploadResource(file).catch((error: unknown) => {
        console.error(`failed to upload drawio data: ${toError(error).message}`);
      });
      const block = editor.getBlockById(blockId);
      if (!src || !block) return;
      if (src !== editor.getEmbedBlockEmbedData(block).src) editor.updateEmbedData(block, { src });
      await drafted;
      if (isLatest()) await writeDraft(editor, blockId, "");
    });
  } catch (error) {
    const message = `failed to save drawio data: ${toError(error).message}`;
    console.error(message);
    editor.callbacks.onError?.(editor, errorWithCode(message, "SaveDrawIo"));
  }
  if (isLatest()) latestSaves.delete(blockId);
  await drafted;
  await updateDraftMark(editor, blockId);
}

export function isSavingDiagram(blockId: string): boolean {
  return latestSaves.has(blockId);
}
