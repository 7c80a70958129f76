import { delay } from "es-toolkit";
import { assert } from "../../../commons/index.ts";
import type { Editor } from "../editor/Editor.ts";
import { getOpenDoc } from "../editor/storedBlocks.ts";
import { EDITOR_CLASS } from "../interface/EDITOR_CLASS.ts";
import { toError } from "../interface/errors.ts";
import type { OpRecord } from "../ot/service/records.ts";
import { scrollIntoView } from "../utils/dom.ts";
import { getAllChanges, showMarks } from "./changeMarks.ts";
import { MarkedDoc } from "./MarkedDoc.ts";

const PLAY_SPEED_MS = 150;

/** A later replay goes on where the one before has ended. */
const markedDocs = new WeakMap<object, MarkedDoc>();

/** The editor's own document holds the deleted blocks too, so that page and document stay in step. */
function draw(editor: Editor, marked: MarkedDoc): void {
  void getOpenDoc(editor).createDoc(marked.toDoc());
  editor.redrawDocument();
  for (const block of marked.blocks) showMarks(editor, block);
}

function bringIntoView(editor: Editor, element: HTMLElement | null | undefined): void {
  editor.settleHeights();
  scrollIntoView(element, true);
}

/**
 * Shows what recorded operations make of a local, read-only document. Without `play` the page is drawn once, however
 * many there are; with it they follow each other every `speed` ms.
 */
export async function showOps(
  editor: Editor,
  ops: readonly OpRecord[],
  { play = false, speed = PLAY_SPEED_MS }: { play?: boolean; speed?: number } = {},
): Promise<void> {
  assert(editor.isReadOnly() && editor.isLocal(), "operations are shown in a local, read-only editor");
  editor.rootElement.classList.add(EDITOR_CLASS.HISTORY);
  if (ops.length === 0) return;
  const doc = getOpenDoc(editor);
  const marked = markedDocs.get(doc) ?? new MarkedDoc(doc.data());
  markedDocs.set(doc, marked);
  let playedId = "";
  try {
    for (const record of ops) {
      const { touched, isTextOnly } = marked.apply(record);
      if (!play || !touched[0]) continue;
      if (isTextOnly) for (const block of touched) showMarks(editor, block);
      else draw(editor, marked);
      playedId = touched[0].block.id;
      bringIntoView(editor, editor.getBlockById(playedId));
      await delay(speed);
      if (editor.doc !== doc) return;
    }
  } catch (error) {
    console.error(`failed to apply ops: ${toError(error).message}`);
  }
  draw(editor, marked);
  // A note that is drawn anew may be back at its top, far from what has changed.
  bringIntoView(editor, editor.getBlockById(playedId) ?? getAllChanges(editor)[0]);
}
