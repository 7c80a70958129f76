// A diagram is a draft on this device from its saving until the note names its picture.
import type { Editor } from "../../../editor/Editor.ts";
import { t } from "../../../locale/i18n.ts";
import { indexedDBGet, indexedDBSet } from "../../../utils/indexdb-storage.ts";

const STORE = "drawio-temp-data";

function keyOf(editor: Editor, blockId: string): string {
  return `${editor.docId()}-${blockId}`;
}

/** "" when there is none, or when the device keeps none. */
export async function readDraft(editor: Editor, blockId: string): Promise<string> {
  const draft = await indexedDBGet(STORE, keyOf(editor, blockId)).catch(console.warn);
  return typeof draft === "string" ? draft : "";
}

/** "" removes it. */
export function writeDraft(editor: Editor, blockId: string, svg: string): Promise<void> {
  return indexedDBSet(STORE, keyOf(editor, blockId), svg);
}

export async function updateDraftMark(editor: Editor, blockId: string): Promise<void> {
  const hasDraft = (await readDraft(editor, blockId)) !== "";
  const block = editor.getBlockById(blockId);
  block?.classList.toggle("has-draft", hasDraft);
  if (block && hasDraft) block.dataset.draftText = t("drawio.hasDraft");
}
