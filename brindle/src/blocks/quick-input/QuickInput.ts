/** Turns Markdown-like patterns before the caret into structure while the user types. */
import type { Editor } from "../../editor/Editor.ts";
import type { SelectionState } from "../../editor/SelectionState.ts";
import { isEqualCaretPos } from "../../interface/CaretPos.ts";
import { isBoxRun } from "../../text/textRuns.ts";
import { readBlockText } from "../blockData.ts";
import { isCodeLineBlock, isTextTypeBlock } from "../blockKinds.ts";
import { getBlockOptions } from "../blockRegistry.ts";
import { cancelEvent } from "../keyboard/cancelEvent.ts";
import { isEnterOnly, isShiftEnter } from "../keyboard/keyboardTypes.ts";
import { getSelectionDetail } from "../selection/readSelection.ts";
import { hasBlocks, type SelectionDetail } from "../selection/SelectionDetail.ts";
import { getFocusedInlineCode } from "../text-element/caretNeighbors.ts";
import {
  bulletList,
  checkbox,
  codeFence,
  formulaBlock,
  heading,
  horizontalRule,
  lineBreak,
  numberedList,
  quote,
  tableOfContents,
  tableRow,
} from "./blockRules.ts";
import {
  blockTrigger,
  boxTrigger,
  closedWikiLink,
  emptyFormula,
  formula,
  openSuggestions,
  typedMention,
} from "./boxRules.ts";
import { emptyImage, imageLink } from "./imageRules.ts";
import { applyMarkerPair, codeBetweenBackticks, emphasis, markdownLink, typedAddress } from "./inlineRules.ts";
import type { QuickInputRule } from "./QuickInputRule.ts";

// In each list the first rule that applies wins.
const ENTER_RULES: QuickInputRule[] = [codeFence, formulaBlock, tableRow, tableOfContents];
const SHIFT_ENTER_RULES: QuickInputRule[] = [lineBreak];
const TYPING_RULES: QuickInputRule[] = [
  checkbox,
  closedWikiLink,
  emptyImage,
  imageLink,
  markdownLink,
  formula,
  emptyFormula,
  emphasis,
  codeBetweenBackticks,
  quote,
  horizontalRule,
  heading,
  numberedList,
  bulletList,
  typedMention,
  typedAddress,
  openSuggestions,
  boxTrigger,
  blockTrigger,
];

/**
 * Called after text was typed or composed, and with an empty text on Enter, before the key does anything.
 * @returns whether a rule, or the host, took the input.
 */
export function processQuickInput(editor: Editor, event: KeyboardEvent | null, typed: string): boolean {
  const detail = getSelectionDetail(editor);
  if (!hasBlocks(detail) || !detail.collapsed || editor.isComposing()) return false;
  const { startBlock: block, startOffset: offset } = detail;
  if (!isTextTypeBlock(block) || getBlockOptions(block).disableQuickInput || editor.isTitleBlock(block)) return false;
  const rules = getRules(event, typed);
  if (rules !== SHIFT_ENTER_RULES && getFocusedInlineCode(detail.range)) return false;

  const [head, after] = readBlockText(block).split(offset);
  const before = head.toPlainText();
  if (editor.callbacks.onQuickInput?.(editor, event, block, before, offset)) return true;
  const run = head.ops.at(-1);
  const lastRun = run && !isBoxRun(run) ? run.insert : "";
  // With a fill character for each box, no box passes for the space of a pattern.
  const context = { editor, block, typed, before: head.toPlainTextWithFillChar(), lastRun, after };
  return rules.some((rule) => rule(context));
}

/** A backtick typed over selected text makes it inline code. */
export function processMultiSelectionQuickInput(
  editor: Editor,
  event: KeyboardEvent,
  detail: SelectionDetail,
): boolean {
  if (event.key !== "`" || !hasBlocks(detail) || detail.collapsed) return false;
  const block = detail.startBlock;
  if (block !== detail.endBlock || !isTextTypeBlock(block) || isCodeLineBlock(block)) return false;
  editor.executeTextCommand("style-code");
  cancelEvent(event);
  return true;
}

/** Text pasted between two backticks becomes inline code. `state` is the selection before the paste. */
export function handleAfterPasteText(
  editor: Editor,
  state: Pick<SelectionState, "startCaret" | "endCaret">,
  pasted: string,
  createdBlocks: readonly HTMLElement[],
): void {
  const { startCaret, endCaret } = state;
  if (createdBlocks.length > 0 || !pasted || !startCaret || !endCaret || !isEqualCaretPos(startCaret, endCaret)) return;
  const detail = getSelectionDetail(editor);
  if (!hasBlocks(detail) || !detail.collapsed) return;
  const { startBlock: block, startOffset: end } = detail;
  if (block.id !== startCaret.blockId || !isTextTypeBlock(block) || isCodeLineBlock(block)) return;
  const text = readBlockText(block).toPlainText();
  if (end > startCaret.offset && text[startCaret.offset - 1] === "`" && text[end] === "`") {
    applyMarkerPair(editor, block, [startCaret.offset - 1, end + 1], "`", ["style-code"]);
  }
}

/** A deletion runs no rule: it may lay bare a pattern that the user has chosen to keep as text. */
function getRules(event: KeyboardEvent | null, typed: string): QuickInputRule[] {
  if (typed) return TYPING_RULES;
  if (event && isEnterOnly(event)) return ENTER_RULES;
  return event && isShiftEnter(event) ? SHIFT_ENTER_RULES : [];
}
