import { UNSPACED_SCRIPTS } from "../../base/index.ts";
import { toUsualForm } from "./usualForm.ts";

/** Of a run of Chinese characters, say. The index goes through all places of each, and few notes share so many. */
export const MAX_INDEXED_CHARACTERS = 16;

/** Korean has blanks, but its words take endings and go together. */
const UNSPACED = String.raw`[${UNSPACED_SCRIPTS}\p{sc=Hangul}ー]+`;
export const UNSPACED_RUN = new RegExp(UNSPACED, "gu");
export const IS_UNSPACED = new RegExp(`^${UNSPACED}$`, "u");
/** A word of its own that no query holds. It ends a run, so that a phrase is not found across a comma. */
const RUN_END = "\uE000";

/** The text in its usual form, with every such character as a word. */
export function spaced(text: string): string {
  return toUsualForm(text).replaceAll(UNSPACED_RUN, (run) => ` ${characters(run)} ${RUN_END} `);
}

export function beginning(run: string): string {
  return characters(Array.from(run).slice(0, MAX_INDEXED_CHARACTERS).join(""));
}

function characters(run: string): string {
  return run.replaceAll(/./gu, "$& ").trimEnd();
}
