import { BOX_TYPE } from "../../interface/enums.ts";
import { anchorBox } from "./anchorBox.ts";
import { registerBoxType } from "./boxRegistry.ts";
import { calendarBox } from "./calendarBox.ts";
import { deletedTextBox } from "./deletedTextBox.ts";
import { fileBox } from "./fileBox.ts";
import { imageBox } from "./imageBox.ts";
import { inputBox } from "./inputBox.ts";
import { lineBreakBox } from "./lineBreakBox.ts";
import { loadingBox, mathBox } from "./math/mathBox.ts";
import { mentionBox } from "./mentionBox.ts";
import { createQuickInsertBox } from "./quick-insert/createQuickInsertBox.ts";
import { tagBox } from "./tagBox.ts";
import { wikiLinkBox } from "./wikiLinkBox.ts";

/** Triggers are tried in this order. */
export function registerBoxTypes(): void {
  registerBoxType(BOX_TYPE.TAG, tagBox);
  registerBoxType(BOX_TYPE.WIKI_LINK, wikiLinkBox);
  registerBoxType(BOX_TYPE.MENTION, mentionBox);
  registerBoxType(BOX_TYPE.MATH, mathBox);
  registerBoxType(BOX_TYPE.CALENDAR, calendarBox);
  registerBoxType(BOX_TYPE.LOADING, loadingBox);
  registerBoxType(BOX_TYPE.FILE, fileBox);
  registerBoxType(BOX_TYPE.INPUT, inputBox);
  registerBoxType(BOX_TYPE.BR, lineBreakBox);
  registerBoxType(BOX_TYPE.IMAGE, imageBox);
  registerBoxType(BOX_TYPE.ANCHOR, anchorBox);
  registerBoxType(BOX_TYPE.HISTORY_DELETED, deletedTextBox);
  for (const prefix of ["/", "+", "、"]) registerBoxType(`quick-insert-${prefix}`, createQuickInsertBox(prefix));
}
