/** Rules that make inline boxes, or open their suggestions. */
import type { BoxData } from "../../../../commons/index.ts";
import { FILL_CHAR } from "../../constant/characters.ts";
import { BOX_TYPE } from "../../interface/enums.ts";
import { readBlockText } from "../blockData.ts";
import { accept } from "../blockHooks.ts";
import { isTextTypeBlock } from "../blockKinds.ts";
import { getBlockClassByTextSuffix, getBlockPrefix, getBlockTypeByClass } from "../blockRegistry.ts";
import { replaceTextByBox } from "../box/boxActions.ts";
import { getSuggestingBoxClass, updateBoxAutoSuggest } from "../box/BoxAutoSuggest.ts";
import type { BoxFields } from "../box/BoxClass.ts";
import { insertBoxByPrefix } from "../box/boxInsertion.ts";
import { getBoxClassByTextSuffix } from "../box/boxRegistry.ts";
import { convertInlineMath, quickInputEmptyMath } from "../box/math/formulaEditing.ts";
import { reportMentionCreated } from "../box/mentionBox.ts";
import { deletePrefix, getLineBefore } from "../box/prefixInfo.ts";
import { findOpeningMarker } from "./markers.ts";
import type { QuickInputContext, QuickInputRule } from "./QuickInputRule.ts";

const PHONE_MENTION = /@(1[34578]\d{9})\s$/;
const EMAIL_MENTION = /@([a-z\d]+(?:[-_.][a-z\d]+)*@(?:[a-z\d]+[-.])+[a-z\d]{2,5})\s$/i;
const EMPTY_FORMULA = "$$$$";

/** "[[name]]". The name never reaches over a box, which would be lost. */
export const closedWikiLink: QuickInputRule = (context) => {
  const { editor, typed, before } = context;
  if (!typed.endsWith("]") || !before.endsWith("]]")) return false;
  const start = before.indexOf("[[", before.lastIndexOf(FILL_CHAR));
  const name =
    start < 0
      ? ""
      : before
          .slice(start)
          .replaceAll(/^\[+|\]+$/g, "")
          .trim();
  if (!name) return false;
  void replaceWhenAnswered(context, start, BOX_TYPE.WIKI_LINK, async () => ({
    name,
    linkId: await editor.callbacks.onCreateWikiLinkId?.(editor, name),
  }));
  return true;
};

/** "$TeX$" or "$$TeX$$". */
export const formula: QuickInputRule = ({ editor, block, typed, before }) => {
  if (!typed.endsWith("$") || editor.options.disableTex) return false;
  const start = ["$$", "$"].map((marker) => findOpeningMarker(before, marker)).find((index) => index >= 0);
  if (start === undefined || before.includes(FILL_CHAR, start) || !/[^$\s]/.test(before.slice(start))) return false;
  if (readBlockText(block).getAttributesAt(start)?.["style-code"]) return false;
  editor.closeAutoSuggest();
  convertInlineMath(editor, block, start, before.length);
  return true;
};

export const emptyFormula: QuickInputRule = ({ editor, block, typed, before }) => {
  if (!typed.endsWith("$") || !before.endsWith(EMPTY_FORMULA)) return false;
  const start = before.length - EMPTY_FORMULA.length;
  editor.inUndoGroup(() => {
    editor.deleteBlockText(block, start, before.length);
    quickInputEmptyMath(editor, block, start);
  });
  return true;
};

/** "@", a mobile number or an e-mail address, and a space. Markdown cannot hold a mention. */
export const typedMention: QuickInputRule = (context) => {
  const { editor, typed, before } = context;
  if (!/\s$/.test(typed) || editor.options.disableMentions || editor.isMarkdownOnly()) return false;
  const match = PHONE_MENTION.exec(before) ?? EMAIL_MENTION.exec(before);
  if (!match) return false;
  const [, text = ""] = match;
  const getFields = async () =>
    (await editor.callbacks.onCreateMentionPhoneOrEmail?.(editor, text)) ?? { iconUrl: "", text, mentionId: "" };
  void replaceWhenAnswered(context, match.index, BOX_TYPE.MENTION, getFields).then((data) =>
    reportMentionCreated(editor, data),
  );
  return true;
};

export const openSuggestions: QuickInputRule = ({ editor, block, before }) => {
  if (!editor.autoSuggest.isVisible()) return false;
  const boxClass = getSuggestingBoxClass(editor);
  // Neither "/:d" nor the next person in "@Ann 、@Bob" names an entry of the menu that "/" and "、" open.
  const typedClass = getBoxClassByTextSuffix(before);
  const isOtherTrigger = typedClass ? typedClass.triggerMode !== "word" : getBlockClassByTextSuffix(before);
  if (boxClass?.triggerMode === "word" && isOtherTrigger) {
    editor.closeAutoSuggest();
    return false;
  }
  const detail = editor.getSelectionDetail();
  if (boxClass?.isFullBox?.(editor, detail)) editor.closeAutoSuggest();
  else updateBoxAutoSuggest(editor, block, before.length, detail);
  return true;
};

export const boxTrigger: QuickInputRule = ({ editor, block, before, after }) => {
  const boxClass = getBoxClassByTextSuffix(before);
  if (!boxClass || boxClass.available?.(editor) === false) return false;
  const { prefix = "", triggerMode } = boxClass;
  if (triggerMode !== "any" && /^[^ ]/.test(after.toPlainText())) return false;
  if (triggerMode === "word" && /\S$/.test(getLineBefore(block, before.length - prefix.length))) return false;
  void insertBoxByPrefix(editor, block, before.length, boxClass);
  return true;
};

export const blockTrigger: QuickInputRule = ({ editor, block, before }) => {
  const blockClass = getBlockClassByTextSuffix(before);
  const type = blockClass && getBlockTypeByClass(blockClass);
  if (!type || !accept(block, type)) return false;
  editor.inUndoGroup(() => {
    deletePrefix(editor, editor.getSelectionDetail(), block, getBlockPrefix(blockClass));
    editor.insertBlock(null, -2, type, null, { fromUndo: false, focusToBlock: true, localAction: true });
  });
  return true;
};

/**
 * Replaces the text from `typedStart` to the caret by a box, once the host has given the box's fields. The text stays
 * until then, and for good if the host fails or somebody has changed it.
 */
async function replaceWhenAnswered(
  { editor, block: { id }, before }: QuickInputContext,
  typedStart: number,
  type: string,
  getFields: () => Promise<BoxFields>,
): Promise<BoxData | null> {
  const readText = () => {
    const block = editor.getBlockById(id);
    return block && isTextTypeBlock(block) && editor.isBlockWritable(block)
      ? { block, text: readBlockText(block) }
      : null;
  };
  editor.closeAutoSuggest();
  const typed = before.slice(typedStart);
  const asked = readText();
  const fields = await getFields();
  const now = readText();
  if (!asked || !now) return null;

  // After edits on both sides a short text is carried only roughly, to a place behind its own.
  const [carried = 0] = now.text.transformOffset(asked.text, [typedStart]);
  const start = now.text.toPlainTextWithFillChar().lastIndexOf(typed, carried);
  if (start < 0) return null;
  const end = start + typed.length;
  return editor.inUndoGroup(() => {
    const data = replaceTextByBox(editor, now.block, { start, end }, type, fields);
    // Only a typed space: after "[[name]]" people type their own, or a comma.
    if (/\s$/.test(typed)) editor.insertBlockText(now.block, start + 1, " ");
    return data;
  });
}
