import { assert } from "../../../../commons/index.ts";
import { cancelEntireSelected, isEntireSelected } from "../../blocks/blockElement.ts";
import {
  getTextElement,
  isEmbedBlock,
  isTableBlock,
  isTextTypeBlock,
  nodeInBlockTools,
} from "../../blocks/blockKinds.ts";
import { getBlockClass } from "../../blocks/blockRegistry.ts";
import {
  getBlockIndex,
  getNextBlock,
  getParentContainer,
  getPreviousBlock,
} from "../../blocks/container/navigation.ts";
import { reloadBlock } from "../../blocks/container/pageEdits.ts";
import { selectReplaced } from "../../blocks/keyboard/keyboardSelection.ts";
import { isViewingAsMindmap } from "../../blocks/list/mindmap/mindmapMarks.ts";
import { processQuickInput } from "../../blocks/quick-input/QuickInput.ts";
import { hasBlocks } from "../../blocks/selection/SelectionDetail.ts";
import { getChildRange } from "../../blocks/text-element/TextRange.ts";
import { updateBlockText } from "../../blocks/updateBlock.ts";
import { keepWaitingLink } from "../../blocks/text-element/textTyping.ts";
import { FILL_CHAR_REG } from "../../constant/characters.ts";
import { EDITOR_CLASS } from "../../interface/EDITOR_CLASS.ts";
import { toError } from "../../interface/errors.ts";
import { RichTextDocument } from "../../text/RichTextDocument.ts";
import { RichTextOperations } from "../../text/RichTextOperations.ts";
import { isSafari } from "../../utils/browser.ts";
import { clientType } from "../../utils/client.ts";
import type { Editor } from "../Editor.ts";
import { countCharacters } from "../textEdits.ts";
import { isFormField } from "./inputEvents.ts";

/**
 * Firefox on Linux ends a Korean syllable as if it were given up, types it, and starts the next one. A page that moves
 * the caret in between, or only takes its time, makes the input method begin anew and lose a letter. So the editor does
 * all of its work with the next syllable's first letter.
 */
const endsBeforeText = () => clientType.isLinux && clientType.isFirefox && !clientType.isAndroid;
/** The text of an ended composition comes sooner. */
const GIVEN_UP_MS = 50;

function isForeign({ target }: CompositionEvent): boolean {
  return isFormField(target) || (target instanceof Node && nodeInBlockTools(target));
}

/** The browser cannot compose in an embed, so room is made first, as for a typed letter. */
function stepOffEmbed(editor: Editor): void {
  const selected = editor.getSelectionDetail();
  const isEmbed = (edge?: HTMLElement) => !!edge && isEmbedBlock(edge);
  if (![selected.startBlock, selected.endBlock].some(isEmbed) || !editor.isSelectionWritable(selected)) return;
  if (!selected.collapsed && selected.startBlock) {
    if (selected.startBlock === selected.endBlock) editor.replaceBlockToText(selected.startBlock, "");
    else editor.clearSelectedContents();
  }

  const { startBlock: block, startOffset } = editor.getSelectionDetail();
  if (!block || !isEmbed(block)) return;
  const before = startOffset === 0;
  const neighbour = before ? getPreviousBlock(block) : getNextBlock(block);
  if (neighbour && isTextTypeBlock(neighbour)) editor.selectBlock(neighbour, before ? -1 : 0);
  else editor.insertTextBlock(getParentContainer(block), getBlockIndex(block) + (before ? 0 : 1), "");
}

/** At a caret the text is composed in a run of its own, which counts for nothing until the composition ends. */
function beginComposition(editor: Editor): void {
  finishDroppedComposition(editor);
  selectReplaced(editor);
  const whole = editor.entireSelectedBlock;
  if (whole && isEntireSelected(whole)) cancelEntireSelected(whole);
  editor.undoState.beginInput();
  stepOffEmbed(editor);
  const detail = editor.getSelectionDetail();
  if (!hasBlocks(detail)) return;
  editor.compositing = true;

  const block = detail.startBlock;
  const inTable = !!detail.startComplexBlock && isTableBlock(detail.startComplexBlock);
  // A composition cannot be refused. Where no text may go, the lock at least puts the page right afterwards.
  const takesText = isTextTypeBlock(block) && editor.isBlockWritable(block) && !isViewingAsMindmap(block);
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

export function handleCompositionStart(editor: Editor, event: CompositionEvent): void {
  if (isForeign(event)) return;
  if (endsBeforeText()) editor.compositionData.phase = "starting";
  else beginComposition(editor);
}

export function handleCompositionUpdate(editor: Editor, event: CompositionEvent): void {
  if (isForeign(event) || editor.compositionData.phase !== "starting") return;
  editor.compositionData.phase = null;
  beginComposition(editor);
}

export function handleCompositionEnd(editor: Editor, event: CompositionEvent): void {
  if (isForeign(event)) return;
  if (isSafari() && !event.data) {
    // It names no text when a click has ended it, but leaves that in the page. The caret is where one has clicked.
    const selection = editor.saveSelectionState();
    finishDroppedComposition(editor);
    editor.restoreSelectionState(selection);
    return;
  }
  if (!endsBeforeText() || event.data) return finishComposition(editor, event.data);
  editor.compositionData.phase = "ended";
  // What was composed until now is given up. The syllable may come or not.
  if (editor.compositionLockData) editor.compositionLockData.inputEvent = [];
  editor.later(() => {
    if (editor.compositionData.phase === "ended") finishDroppedComposition(editor);
  }, GIVEN_UP_MS);
}

/**
 * The browser drops a composition without an event when it loses its place. Call on input that shows that none is
 * running, or the editor would wait for the end for ever.
 */
export function finishDroppedComposition(editor: Editor): void {
  if (!editor.isComposing() && !editor.isLockedForComposition()) return;
  const run = editor.compositionData.block?.querySelector(`.${EDITOR_CLASS.COMPOSITION}`);
  finishComposition(
    editor,
    (run?.textContent ?? editor.compositionLockData?.inputEvent[0]?.data ?? "").replace(FILL_CHAR_REG, ""),
  );
}

function finishComposition(editor: Editor, composed: string): void {
  const { block } = editor.compositionData;
  try {
    handleCompositionEndCore(editor, composed);
  } catch (error) {
    console.warn("error occurred in composition end", toError(error).message);
    // The page must not keep text that the document lacks.
    if (block && editor.isInEditor(block)) editor.selectBlock(reloadBlock(block), -1);
  } finally {
    block?.classList.remove(EDITOR_CLASS.COMPOSITING);
  }
}

function handleCompositionEndCore(editor: Editor, composed: string): void {
  const { block: remembered } = editor.compositionData;
  endComposition(editor);
  editor.compositionData.block = editor.compositionData.complexBlock = null;

  if (editor.isLockedForComposition()) {
    const began = editor.compositionLockData?.selectionStatus.startCaret;
    if (editor.unlockComposition(composed)) return;
    const { startBlock, startOffset = 0 } = editor.getSelectionDetail();
    const block = (began && editor.getBlockById(began.blockId)) ?? startBlock;
    assert(block, "the composed text has no place");
    if (block === startBlock) commit(editor, block, startOffset, composed);
    else commit(editor, block, (began?.offset ?? 0) + composed.length, composed, false);
  } else if (remembered && editor.isInEditor(remembered)) {
    const textElement = getTextElement(remembered);
    const run = textElement.querySelector(`.${EDITOR_CLASS.COMPOSITION}`);
    assert(run && editor.isBlockWritable(remembered), "the composed text has no place");
    const { maxLength } = editor.options;
    const isTooLong = maxLength && countCharacters(editor) - 1 > maxLength;
    // A word that is converted again is composed where it stands. In Safari the run is always empty by now.
    const isElsewhere = !isSafari() && run.textContent.replace(FILL_CHAR_REG, "") === "";
    const text = isTooLong || isElsewhere ? "" : composed;
    const { start } = getChildRange(textElement, run);
    // A composition also ends when the user clicks elsewhere; the caret then stays there. Asked first: for a caret in a
    // line that runs empty here, the browser names a neighbour.
    const hasCaret = editor.getSelectionDetail().startBlock === remembered;
    run.textContent = text;
    run.classList.remove(EDITOR_CLASS.COMPOSITION);
    commit(editor, remembered, start + text.length, text, hasCaret);
  }
}

/** Takes the block's text from the page, where the composed text stands before `caretOffset`. */
function commit(editor: Editor, block: HTMLElement, caretOffset: number, composed: string, hasCaret = true): void {
  const text = RichTextDocument.from(editor.getBlockData(block).text);
  updateBlockText(block, text);
  if (hasCaret) editor.selectBlock(block, caretOffset);
  editor.updateBlockText(block, text, { caretOffset, typedLength: composed.length });
  if (!composed) return;
  const waiting = editor.getWaitingCommand();
  editor.clearWaitingCommand();
  if (hasCaret) keepWaitingLink(editor, waiting, composed);
  getBlockClass(block).handleBlockTextChanged?.(block);
  const key = editor.lastEvent instanceof KeyboardEvent ? editor.lastEvent : null;
  if (hasCaret) processQuickInput(editor, key, composed);
}

export function endComposition(editor: Editor): void {
  editor.compositing = false;
  editor.compositionData.endTime = Date.now();
}
