/** What the selected blocks and their text have in common, for toolbars. It reads the page and copies nothing. */
import { pickBy } from "es-toolkit";
import type { BlockAlign, TextAttributes } from "../../../../commons/index.ts";
import type { Editor } from "../../editor/Editor.ts";
import type { CommandStatus } from "../../interface/commands.ts";
import { isBoxRun } from "../../text/textRuns.ts";
import { getBlockRichText } from "../blockElement.ts";
import { getAllBlocksHeading, getBlockAlign, getBlockPadding } from "../blockFields.ts";
import { getContainerAlign, getTextCommandStatus } from "../blockHooks.ts";
import { getParentComplexBlock, isEmbedBlock, isList, isTextTypeBlock } from "../blockKinds.ts";
import { getParentContainer } from "../container/navigation.ts";
import { getLevel, isAllTypeList } from "../list/listElement.ts";
import { getSelectedBlocksInDeep } from "./selectedBlocks.ts";
import type { SelectedBlockRange } from "./SelectionDetail.ts";

/**
 * These keys go into the status under their own name with the value true; other attributes are
 * renamed or dropped in getTextStyleStatus.
 */
const FLAG_STYLES = ["style-bold", "style-italic", "style-underline", "style-strikethrough", "style-code"];

/** The distinct alignments, in the order of their first appearance. */
export function getAllBlocksAlign(_editor: Editor, blocks: readonly HTMLElement[]): BlockAlign[] {
  // The container's alignment is not asked here, unlike in getShownAlign. Blocks set to right,
  // nothing and right give right and left, since a text block without a setting counts as left.
  return [...new Set(blocks.map((block) => getOwnAlign(block) ?? "left"))];
}

export function getBlockCommandStatus(_editor: Editor, block: HTMLElement): CommandStatus {
  return getBlockFormatStatus([block]);
}

/** At a caret the text style is the one that typing would get. */
export function getCommandStatus(editor: Editor): CommandStatus {
  const selected = getSelectedBlocksInDeep(editor);
  // Asked only when the page's selection yields no blocks. Each block of the selected cells then
  // counts in full, from 0 to -1.
  const inCells = () => editor.getAgentSelector().getSelectedBlocks();
  const ranges = selected.length > 0 ? selected : inCells().map((block) => ({ block, start: 0, end: -1 }));
  const [first] = ranges;
  // A single range whose start equals its end is a caret. The waiting command is spread last, so
  // it overrides what the text at the caret has; an extended selection does not look at it.
  const attributes =
    first && ranges.length === 1 && first.start === first.end
      ? { ...getTextCommandStatus(first.block, first.start), ...editor.getWaitingCommand() }
      : getCommonAttributes(ranges);
  return {
    undo: editor.undoState.canUndo() ? "enabled" : "disabled",
    redo: editor.undoState.canRedo() ? "enabled" : "disabled",
    selectAll: "enabled",
    ...getBlockFormatStatus(ranges.map(({ block }) => block)),
    ...getTextStyleStatus(attributes),
  };
}

/** The attributes that both have with the same value. */
export function getIntersectionOfAttributes(a: TextAttributes, b: TextAttributes): TextAttributes {
  // A key that b lacks reads as undefined and so drops out. Values are compared with ===.
  return pickBy(a, (value, key) => b[key] === value);
}

function getBlockFormatStatus(blocks: HTMLElement[]): CommandStatus {
  const [first] = blocks;
  if (!first) return {};
  // Gives the first block's value if every other block has the same one, else undefined, which the
  // final pickBy removes.
  const shared = <T>(read: (block: HTMLElement) => T) => {
    const value = read(first);
    return blocks.every((block) => read(block) === value) ? value : undefined;
  };
  const status: CommandStatus = {
    heading: getAllBlocksHeading(blocks),
    align: shared(getShownAlign),
    padding: shared(getBlockPadding),
  };
  for (const kind of ["ordered", "unordered", "checkbox"] as const) {
    if (!isAllTypeList(blocks, kind, { allowTextOnly: false })) continue;
    // The level is that of the first block alone, even if the others are nested differently.
    Object.assign(status, { list: true, [kind]: true, level: isList(first) ? getLevel(first) : 1 });
  }
  // Falsy values are left out, so a field that is present means that the format applies to the
  // blocks.
  return pickBy(status, Boolean);
}

function getOwnAlign(block: HTMLElement): BlockAlign | undefined {
  return getBlockAlign(block) ?? (isEmbedBlock(block) ? "center" : undefined);
}

/**
 * The block's own alignment wins, then the one its complex block reports for its container, then
 * left.
 */
function getShownAlign(block: HTMLElement): BlockAlign {
  const owner = getParentComplexBlock(block);
  return getOwnAlign(block) ?? (owner && getContainerAlign(owner, getParentContainer(block))) ?? "left";
}

/** Boxes, empty blocks and blocks without text have no say. */
function getCommonAttributes(ranges: SelectedBlockRange[]): TextAttributes {
  // Undefined means that no run has counted yet, which differs from an empty object, where runs
  // counted but share nothing.
  let common: TextAttributes | undefined;
  for (const { block, start, end } of ranges) {
    if (!isTextTypeBlock(block)) continue;
    let runEnd = 0;
    for (const run of getBlockRichText(block).ops) {
      const runStart = runEnd;
      runEnd += run.insert.length;
      // For the runs "abc" and "de" and a range from 3 to 4, the first ends at 3 and is skipped,
      // while the second spans 3 to 5 and counts. A box is skipped only after its length was
      // added, so later offsets stay right.
      if (runEnd <= start || (end !== -1 && runStart >= end) || isBoxRun(run)) continue;
      const attributes = run.attributes ?? {};
      common = common ? getIntersectionOfAttributes(common, attributes) : attributes;
      // An intersection can only shrink, so nothing after this point could change the result.
      if (Object.keys(common).length === 0) return {};
    }
  }
  return common ?? {};
}

function getTextStyleStatus(attributes: TextAttributes): CommandStatus {
  const status: CommandStatus = {};
  for (const [key, value] of Object.entries(attributes)) {
    if (!value) continue;
    // For colours the whole key is the value, and with several colour keys the last one stands. A
    // commentId of "AB" becomes the key "comment-ab" with the value "AB".
    if (FLAG_STYLES.includes(key)) status[key] = true;
    else if (key.startsWith("style-color-")) status.color = key;
    else if (key.startsWith("style-bg-color-")) status.backgroundColor = key;
    else if (key.startsWith("comment-")) status[key] = key;
    else if (key === "link") status.link = value;
    else if (key === "commentId" && typeof value === "string") status[`comment-${value.toLowerCase()}`] = value;
  }
  // Super wins when both are set, because the status has one field for the two.
  if (attributes["style-super"]) status["style-vertical-align"] = "super";
  else if (attributes["style-sub"]) status["style-vertical-align"] = "sub";
  return status;
}
