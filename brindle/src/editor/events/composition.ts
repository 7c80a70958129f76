import { assert } from "../../../../commons/index.ts";
import { cancelEntireSelected, isEntireSelected } from "../../blocks/blockElement.ts";
import { getTextElement, isTableBlock, isTextTypeBlock, nodeInBlockTools } from "../../blocks/blockKinds.ts";
import { getBlockClass } from "../../blocks/blockRegistry.ts";
import { reloadBlock } from "../../blocks/container/pageEdits.ts";
import { processQuickInput } from "../../blocks/quick-input/QuickInput.ts";
import { hasBlocks } from "../../blocks/selection/SelectionDetail.ts";
import { getChildRange } from "../../blocks/text-element/TextRange.ts";
import { updateBlockText } from "../../blocks/updateBlock.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { toError } from "../../interface/errors.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { RichTextOperations } from "../../text/RichTextOperations.ts";
import { clientType } from "../../utils/client.ts";
import type { Editor } from "../Editor.ts";
import { countCharacters } from "../textEdits.ts";
import { isFormField } from "./inputEvents.ts";

function isForeign({ target }: CompositionEvent): boolean {
  return isFormField(target) || (target instanceof Node && nodeInBlockTools(target));
}

/** At a caret the text is composed in a run of its own, which counts for nothing until the composition ends. */
export function handleCompositionStart(editor: Editor, event: CompositionEvent): void {
  if (isForeign(event) || editor.isLockedForComposition()) return;
  const whole = editor.entireSelectedBlock;
  if (whole && isEntireSelected(whole)) cancelEntireSelected(whole);
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail)) return;
  editor.undoState.beginInput();
  editor.compositing = true;

  const block = detail.startBlock;
  const inTable = !!detail.startComplexBlock && isTableBlock(detail.startComplexBlock);
  // A composition cannot be refused. Where no text may go, the lock at least puts the page right afterwards.
  const takesText = isTextTypeBlock(block) && editor.isBlockWritable(block);
  if (clientType.isAndroid || !detail.collapsed || inTable || !takesText) {
    editor.lockForComposition(inTable ? "table" : "sogou");
    return;
  }

  editor.compositionData.block = block;
  editor.compositionData.complexBlock = detail.startComplexBlock ?? null;
  updateBlockText(block, RichTextOperations.from());
  block.classList.add(EDITOR_CLASS.COMPOSITING);
  block.classList.remove(EDITOR_CLASS.EMPTY_BLOCK);
}

export function handleCompositionEnd(editor: Editor, event: CompositionEvent): void {
  const { block } = editor.compositionData;
  try {
    handleCompositionEndCore(editor, event);
  } catch (error) {
    console.warn("error occurred in composition end", toError(error).message);
    // The page must not keep text that the document lacks.
    if (block && editor.isInEditor(block)) editor.selectBlock(reloadBlock(block), -1);
  } finally {
    block?.classList.remove(EDITOR_CLASS.COMPOSITING);
  }
}

function handleCompositionEndCore(editor: Editor, event: CompositionEvent): void {
  const { block: remembered } = editor.compositionData;
  if (isForeign(event)) return;
  endComposition(editor);
  editor.compositionData.block = editor.compositionData.complexBlock = null;

  if (editor.isLockedForComposition()) {
    if (editor.unlockComposition()) return;
    const { startBlock, startOffset = 0 } = editor.getSelectionDetail();
    assert(startBlock, "the composition ended outside the blocks");
    commit(editor, startBlock, startOffset, event.data);
  } else if (remembered && editor.isInEditor(remembered)) {
    const textElement = getTextElement(remembered);
    const run = textElement.querySelector(`.${EDITOR_CLASS.COMPOSITION}`);
    const { maxLength } = editor.options;
    const text = maxLength && countCharacters(editor) - 1 > maxLength ? "" : event.data;
    assert(run && editor.isBlockWritable(remembered), "the composed text has no place");
    const { start } = getChildRange(textElement, run);
    run.textContent = text;
    run.classList.remove(EDITOR_CLASS.COMPOSITION);
    commit(editor, remembered, start + text.length, text);
  }
}

/** Takes the block's text from the page, where the composed text stands before `caretOffset`. */
function commit(editor: Editor, block: HTMLElement, caretOffset: number, composed: string): void {
  const text = RichTextDocument.from(editor.getBlockData(block).text);
  // A composition also ends when the user clicks elsewhere; the caret then stays there.
  const hasCaret = editor.getSelectionDetail().startBlock === block;
  updateBlockText(block, text);
  if (hasCaret) editor.selectBlock(block, caretOffset);
  editor.updateBlockText(block, text);
  if (!composed) return;
  editor.clearWaitingCommand();
  getBlockClass(block).handleBlockTextChanged?.(block);
  const key = editor.lastEvent instanceof KeyboardEvent ? editor.lastEvent : null;
  if (hasCaret) processQuickInput(editor, key, composed);
}

export function endComposition(editor: Editor): void {
  editor.compositing = false;
  editor.compositionData.endTime = Date.now();
}
